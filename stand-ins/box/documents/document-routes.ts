import { setTimeout as pause } from 'node:timers/promises';
import { z } from 'zod';
import {
  DOCUMENT_CONVERT_PATH,
  DOCUMENT_EXTENSION_HEADER,
  DOCUMENT_FAILURE_STATUS,
  DOCUMENT_MAX_BYTES,
  type DocumentConversion,
  type DocumentFailureCode,
  documentConversionSchema,
  documentExtensionOf,
  documentExtensionSchema,
} from '../../../src/contract/documents.ts';
import { FILE_PREPARE_WAIT_MAX_MS } from '../../../src/contract/file-limits.ts';
import {
  FILE_OPENING_QUERY,
  type FilePreparation,
  filePreparationSchema,
} from '../../../src/contract/file-preparation.ts';
import { FILE_LIBRARY_PATH } from '../../../src/contract/files.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { bytesBody, type ReadyReply, refuse } from '../checked-routes.ts';
import { createStoredFiles, type StoredFile } from '../files/stored-files.ts';
import { convertDocument } from './convert-document.ts';

/** How often it is looked whether a file is prepared by now. */
const PREPARATION_LOOK_MS = 50;

const FILE = `${FILE_LIBRARY_PATH}/{fileId}`;

/** What was never to become text. */
const PICTURE_NAME = /\.(png|jpe?g|gif|webp|svg)$/i;

const MISSING = refuse(404, 'not_found');
const textOrRefusal = (conversion: DocumentConversion | DocumentFailureCode) =>
  typeof conversion === 'string' ? refuse(DOCUMENT_FAILURE_STATUS[conversion], conversion) : conversion;

const preparationQuerySchema = z.object({
  waitMs: z.coerce.number().int().min(0).max(FILE_PREPARE_WAIT_MAX_MS).optional(),
  [FILE_OPENING_QUERY]: z.literal('1').optional(),
});

/** Makes text of documents: of those in the library, and of those that only come by. */
export function documentRoutes(parts: BoxParts): Routes {
  const { blobs, routes, settings } = parts;
  const files = createStoredFiles(parts);

  const converted = ({ name, sha256 }: StoredFile) =>
    convertDocument({ title: name, extension: documentExtensionOf(name) }, blobs.get(sha256));
  const unpreparedMs = ({ version_ms }: StoredFile) => version_ms + (settings.preparationMs ?? 0) - Date.now();

  return {
    [`POST ${DOCUMENT_CONVERT_PATH}`]: routes.forPeople(
      { body: bytesBody.optional(), answer: documentConversionSchema },
      async ({ request, body: bytes }) => {
        if (!bytes) return textOrRefusal('empty_file');
        if (bytes.length > DOCUMENT_MAX_BYTES) return textOrRefusal('too_large');
        const extension = documentExtensionSchema.safeParse(request.headers[DOCUMENT_EXTENSION_HEADER]).data ?? null;
        return textOrRefusal(await convertDocument({ title: 'Table', extension }, bytes));
      },
    ),
    [`POST ${FILE}/convert`]: routes.forPeople({ answer: documentConversionSchema }, async ({ person, params }) => {
      const file = files.findInUse(person.id, params.fileId ?? '');
      if (!file) return MISSING;
      if (unpreparedMs(file) > 0) return refuse(DOCUMENT_FAILURE_STATUS.timeout, 'timeout', { preparing: true });
      return textOrRefusal(await converted(file));
    }),
    [`GET ${FILE}/preparation`]: routes.forPeople(
      { query: preparationQuerySchema, answer: filePreparationSchema },
      async ({ person, params, query: { waitMs = 0 } }): Promise<FilePreparation | ReadyReply> => {
        const file = files.findInUse(person.id, params.fileId ?? '');
        if (!file) return MISSING;
        if (PICTURE_NAME.test(file.name)) return { state: 'unprepared' };
        const deadline = Date.now() + waitMs;
        while (unpreparedMs(file) > 0 && Date.now() < deadline) await pause(PREPARATION_LOOK_MS);
        if (unpreparedMs(file) > 0) return { state: 'preparing', elapsedMs: Date.now() - file.version_ms };
        const conversion = await converted(file);
        return typeof conversion === 'string' ? { state: 'failed', reason: conversion } : { state: 'ready' };
      },
    ),
  };
}

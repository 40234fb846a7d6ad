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
import {
  FILE_OPENING_QUERY,
  FILE_PREPARE_WAIT_MAX_MS,
  type FilePreparation,
  filePreparationSchema,
} from '../../../src/contract/file-preparation.ts';
import { FILE_LIBRARY_PATH } from '../../../src/contract/files.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { bytesBody, type ReadyReply, refuse } from '../checked-routes.ts';
import { createStoredFiles } from '../files/stored-files.ts';
import { convertDocument } from './convert-document.ts';

const FILE = `${FILE_LIBRARY_PATH}/{fileId}`;

const MISSING = refuse(404, 'not_found');
const textOrRefusal = (conversion: DocumentConversion | DocumentFailureCode) =>
  typeof conversion === 'string' ? refuse(DOCUMENT_FAILURE_STATUS[conversion], conversion) : conversion;

const preparationQuerySchema = z.object({
  waitMs: z.coerce.number().int().min(0).max(FILE_PREPARE_WAIT_MAX_MS).optional(),
  [FILE_OPENING_QUERY]: z.literal('1').optional(),
});

/** Makes text of documents: of those in the library, and of those that only come by. */
export function documentRoutes(parts: BoxParts): Routes {
  const { blobs, routes } = parts;
  const files = createStoredFiles(parts);

  /** Null when the person has no such file in use. */
  const converted = (personId: string, fileId = '') => {
    const file = files.findInUse(personId, fileId);
    if (!file) return null;
    return convertDocument({ title: file.name, extension: documentExtensionOf(file.name) }, blobs.get(file.sha256));
  };

  return {
    [`POST ${DOCUMENT_CONVERT_PATH}`]: routes.forPeople(
      { body: bytesBody.optional(), answer: documentConversionSchema },
      ({ request, body: bytes }) => {
        if (!bytes) return textOrRefusal('empty_file');
        if (bytes.length > DOCUMENT_MAX_BYTES) return textOrRefusal('too_large');
        const extension = documentExtensionSchema.safeParse(request.headers[DOCUMENT_EXTENSION_HEADER]).data ?? null;
        return textOrRefusal(convertDocument({ title: 'Table', extension }, bytes));
      },
    ),
    [`POST ${FILE}/convert`]: routes.forPeople({ answer: documentConversionSchema }, ({ person, params }) => {
      const conversion = converted(person.id, params.fileId);
      return conversion === null ? MISSING : textOrRefusal(conversion);
    }),
    // Converting takes this server no time, so there is nothing to wait for.
    [`GET ${FILE}/preparation`]: routes.forPeople(
      { query: preparationQuerySchema, answer: filePreparationSchema },
      ({ person, params }): FilePreparation | ReadyReply => {
        const conversion = converted(person.id, params.fileId);
        if (conversion === null) return MISSING;
        return typeof conversion === 'string' ? { state: 'failed', reason: conversion } : { state: 'ready' };
      },
    ),
  };
}

/*
 * Declares three routes: one converts bytes that come with the request, one converts a stored
 * file, and one tells whether a stored file is prepared. All of them end in convertDocument, which
 * gives either a conversion or a failure code as a plain string. The two conversion routes turn
 * such a code into an HTTP refusal, while the preparation route reports it as the reason of a
 * failed state. Stored files are looked up together with the person who asks, and one that isn't
 * found is answered with 404.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { z } from 'zod';
import {
  DOCUMENT_CONVERT_PATH,
  DOCUMENT_EXTENSION_HEADER,
  DOCUMENT_FAILURE_STATUS,
  type DocumentConversion,
  type DocumentFailureCode,
  documentConversionSchema,
  documentExtensionSchema,
} from '../../../src/contract/documents.ts';
import { DOCUMENT_MAX_BYTES, FILE_PREPARE_WAIT_MAX_MS } from '../../../src/contract/file-limits.ts';
import {
  FILE_OPENING_QUERY,
  type FilePreparation,
  filePreparationSchema,
} from '../../../src/contract/file-preparation.ts';
import { FILE_LIBRARY_PATH } from '../../../src/contract/files.ts';
import { isImageableFile } from '../../../src/contract/text-documents.ts';
import { FILES_FIND, FILES_OUTLINE, FILES_READ } from '../../../src/contract/tool-names.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { bytesBody, type ReadyReply, refuse } from '../checked-routes.ts';
import { BadAddress } from '../document-map/addresses.ts';
import type { DocumentImages } from '../document-map/document-images.ts';
import { createStoredFiles, msUntilPrepared, type StoredFile } from '../files/stored-files.ts';
import { countTokens } from '../language-model/count-tokens.ts';
import { convertDocument } from './convert-document.ts';

/** How often it is looked whether a file is prepared by now. */
const PREPARATION_LOOK_MS = 50;

/** A longer one would fill the model's window, and whoever works with it reads it part by part. */
const LONGEST_WHOLE_TOKENS = 20_000;

const FILE = `${FILE_LIBRARY_PATH}/{fileId}`;

/** What was never to become text. */
const PICTURE_NAME = /\.(png|jpe?g|gif|webp|svg)$/i;

const MISSING = refuse(404, 'not_found');
/**
 * A conversion is an object and a failure is a string, so the type alone tells them apart. The
 * status comes from the contract's table, for example 415 for unsupported_type.
 */
const textOrRefusal = (conversion: DocumentConversion | DocumentFailureCode) =>
  typeof conversion === 'string' ? refuse(DOCUMENT_FAILURE_STATUS[conversion], conversion) : conversion;

/**
 * Query values arrive as strings, so the number is coerced before its range is checked: "250"
 * becomes 250, while a negative, fractional or too long wait is rejected.
 */
const preparationQuerySchema = z.object({
  waitMs: z.coerce.number().int().min(0).max(FILE_PREPARE_WAIT_MAX_MS).optional(),
  [FILE_OPENING_QUERY]: z.literal('1').optional(),
});

/** Makes text of documents: of those in the library, and of those that only come by. */
export function documentRoutes(parts: BoxParts, images: DocumentImages): Routes {
  const { blobs, routes, settings } = parts;
  const files = createStoredFiles(parts);

  const converted = ({ name, sha256 }: StoredFile) => convertDocument(name, blobs.get(sha256));

  /** What a long document has in place of its text: its map, its beginning and how to read on. */
  const cardOf = async (file: StoredFile, whole: DocumentConversion): Promise<DocumentConversion> => {
    const [outline, beginning] = await Promise.all([images.outline(file, {}), images.read(file, {})]);
    // If either half can't be had, the whole text is returned: too long an answer is better than
    // one without contents or beginning.
    if (outline instanceof BadAddress || beginning instanceof BadAddress) return whole;
    if (outline.state !== 'ready' || beginning.state !== 'ready') return whole;
    const markdown = [
      `This document is long, about ${whole.tokensEstimate} tokens: these are its contents and its beginning. Read on by its fileId "${file.id}" with ${FILES_READ}, see more of its contents with ${FILES_OUTLINE}, and find words in it with ${FILES_FIND}.`,
      `# Contents\n\n${outline.text}`,
      `# Beginning\n\n${beginning.text}`,
    ].join('\n\n');
    // Size and estimate describe the card itself, since that is what the caller receives. The
    // length of the whole document is only told in its first sentence.
    return { markdown, truncated: false, sourceChars: markdown.length, tokensEstimate: countTokens(markdown) };
  };

  // Worked out anew at each call, so both the passing of time and a changed setting count, also
  // while a request is waiting.
  const isPreparing = (file: StoredFile) => msUntilPrepared(file, settings) > 0;

  return {
    [`POST ${DOCUMENT_CONVERT_PATH}`]: routes.forPeople(
      { body: bytesBody.optional(), answer: documentConversionSchema },
      async ({ request, body: bytes }) => {
        // The body is optional in the schema so that a request without one gets here and is
        // answered with a document code.
        if (!bytes) return textOrRefusal('empty_file');
        if (bytes.length > DOCUMENT_MAX_BYTES) return textOrRefusal('too_large');
        // A missing or unknown extension doesn't end the request here: the name is then left
        // without one, and the conversion decides, which refuses .exe as unsupported_type.
        const extension = documentExtensionSchema.safeParse(request.headers[DOCUMENT_EXTENSION_HEADER]).data ?? '';
        return textOrRefusal(await convertDocument(`Table${extension}`, bytes));
      },
    ),
    [`POST ${FILE}/convert`]: routes.forPeople({ answer: documentConversionSchema }, async ({ person, params }) => {
      const file = files.findInUse(person.id, params.fileId ?? '');
      if (!file) return MISSING;
      // Comes before the conversion, so a file that is still being prepared never yields text
      // early. The extra field tells the caller that asking again later can help.
      if (isPreparing(file)) return refuse(DOCUMENT_FAILURE_STATUS.timeout, 'timeout', { preparing: true });
      const conversion = await converted(file);
      // The check for a string has to come first, as a failure has no estimate. A document of
      // exactly 20,000 tokens still comes whole, and so does a longer one whose kind isn't
      // imageable.
      const isWhole = typeof conversion === 'string' || conversion.tokensEstimate <= LONGEST_WHOLE_TOKENS;
      return textOrRefusal(isWhole || !isImageableFile(file.name) ? conversion : await cardOf(file, conversion));
    }),
    [`GET ${FILE}/preparation`]: routes.forPeople(
      { query: preparationQuerySchema, answer: filePreparationSchema },
      async ({ person, params, query: { waitMs = 0 } }): Promise<FilePreparation | ReadyReply> => {
        const file = files.findInUse(person.id, params.fileId ?? '');
        if (!file) return MISSING;
        if (PICTURE_NAME.test(file.name)) return { state: 'unprepared' };
        // Fixed before the loop, so the looks don't prolong the wait. With waitMs 0 the loop never
        // pauses; otherwise the answer can come up to about one pause of 50 ms after the deadline.
        const deadline = Date.now() + waitMs;
        while (isPreparing(file) && Date.now() < deadline) await pause(PREPARATION_LOOK_MS);
        if (isPreparing(file)) return { state: 'preparing', elapsedMs: Date.now() - file.version_ms };
        // The conversion is run just to learn whether it succeeds; its text is dropped. That is
        // why this state and the answer of the convert route agree.
        const conversion = await converted(file);
        return typeof conversion === 'string' ? { state: 'failed', reason: conversion } : { state: 'ready' };
      },
    ),
  };
}

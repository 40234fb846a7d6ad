/*
 * Answers questions about stored documents by passing them on to `images`. A route for one file
 * looks it up for the person who asks, refuses with 404 when there is none, and otherwise gives
 * the file and the query to one function of `images`. The route for a chat searches the person's
 * files of that thread together. Both kinds pass the result through `orRefusal`, which turns an
 * unusable address into a 422.
 */
import type { z } from 'zod';
import {
  FILE_LIBRARY_PATH,
  fileFindQuerySchema,
  fileImageAnswerSchema,
  fileOutlineQuerySchema,
  fileReadQuerySchema,
  fileSummaryAnswerSchema,
  fileSummaryQuerySchema,
  fileTablesQuerySchema,
  threadFilesFindQuerySchema,
} from '../../../src/contract/files.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { refuse } from '../checked-routes.ts';
import { createStoredFiles, type StoredFile } from '../files/stored-files.ts';
import { BadAddress } from './addresses.ts';
import type { DocumentImages } from './document-images.ts';

/** Answers about the documents of the library and of one chat. */
export function imageRoutes(parts: BoxParts, images: DocumentImages): Routes {
  const { routes } = parts;
  const files = createStoredFiles(parts);

  const about = <Query, Answer>(
    query: z.ZodType<Query>,
    answer: z.ZodType<Answer>,
    ask: (file: StoredFile, query: Query) => Promise<Answer | BadAddress>,
  ) =>
    routes.forPeople({ query, answer }, async (asked) => {
      const file = files.findInUse(asked.person.id, asked.params.fileId ?? '');
      return file ? orRefusal(await ask(file, asked.query)) : refuse(404, 'not_found');
    });

  const file = `GET ${FILE_LIBRARY_PATH}/{fileId}`;
  // The functions of `images` are handed over without their object, so they can't rely on `this`.
  return {
    [`${file}/outline`]: about(fileOutlineQuerySchema, fileImageAnswerSchema, images.outline),
    [`${file}/read`]: about(fileReadQuerySchema, fileImageAnswerSchema, images.read),
    [`${file}/tables`]: about(fileTablesQuerySchema, fileImageAnswerSchema, images.tables),
    [`${file}/find`]: about(fileFindQuerySchema, fileImageAnswerSchema, images.find),
    [`${file}/summary`]: about(fileSummaryQuerySchema, fileSummaryAnswerSchema, images.summary),
    [`GET ${FILE_LIBRARY_PATH}/threads/{threadId}/find`]: routes.forPeople(
      { query: threadFilesFindQuerySchema, answer: fileImageAnswerSchema },
      // The links alone tell what a chat has: its first turn runs before the server knows it.
      async ({ person, params, query }) =>
        orRefusal(await images.findInAll(files.all(person.id, 'files', params.threadId ?? ''), query)),
    ),
  };
}

/**
 * A bad address comes back as a value, not as an exception: without this check it would be sent as
 * a normal answer.
 */
const orRefusal = <Answer>(answer: Answer | BadAddress) =>
  answer instanceof BadAddress ? refuse(422, 'bad_address', { message: answer.message }) : answer;

import { z } from 'zod';
import { FILE_MAX_BYTES, FILE_PREPARE_WAIT_MAX_MS } from '../contract/file-limits.ts';
import type { FilePreparation } from '../contract/file-preparation.ts';
import { FILE_ID_PATTERN } from '../contract/files.ts';
import { dataUrlLimit } from './data-url.ts';

const DATA_URL_MAX_LENGTH = dataUrlLimit(FILE_MAX_BYTES, 1024);
const UNREADABLE = 'Файл не удалось прочитать.';

/** Names a reading to whoever cancels it. */
export const readingIdSchema = z.string(UNREADABLE).min(1, UNREADABLE).max(128, UNREADABLE);

/** An attached document on its way to the server. The faults are sentences for the person. */
export const documentRequestSchema = z.object(
  {
    filename: z.string(UNREADABLE),
    readingId: readingIdSchema,
    dataUrl: z.string(UNREADABLE).max(DATA_URL_MAX_LENGTH, 'Файл слишком большой.'),
  },
  UNREADABLE,
);
export type DocumentRequest = Readonly<z.infer<typeof documentRequestSchema>>;

const fileIdSchema = z.string(UNREADABLE).regex(FILE_ID_PATTERN, UNREADABLE);

/** An attached document that the server holds. */
export const storedDocumentSchema = z.object(
  { filename: z.string(UNREADABLE), readingId: readingIdSchema, fileId: fileIdSchema },
  UNREADABLE,
);
export type StoredDocument = Readonly<z.infer<typeof storedDocumentSchema>>;

export const filePreparationRequestSchema = z.object({
  fileId: fileIdSchema,
  readingId: readingIdSchema,
  /** How long the server may hold the answer back for news. */
  waitMs: z
    .number()
    .catch(0)
    .transform((wait) => Math.min(Math.max(Math.trunc(wait), 0), FILE_PREPARE_WAIT_MAX_MS)),
});
export type FilePreparationRequest = Readonly<z.infer<typeof filePreparationRequestSchema>>;

export interface DocumentText {
  readonly markdown: string;
  readonly truncated: boolean;
  readonly tokensEstimate: number;
  readonly fileId?: string;
  /** The server still works on the file: its text comes later. */
  readonly preparing?: true;
}

/** `refusal` is the sentence for a failure that no waiting mends. */
export type PreparedFile = FilePreparation & { readonly refusal?: string };

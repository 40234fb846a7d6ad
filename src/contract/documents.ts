import { z } from 'zod';
import { DOCUMENT_MIME_PATTERN, documentMimeOf } from './document-mime.ts';
import { countSchema, wholeNumber } from './fields.ts';
import { FILE_MAX_BYTES } from './file-limits.ts';
import { isJsonObject } from './json-object.ts';
import { WIRE_VERSION } from './versions.ts';

export const documentMimeSchema = z
  .string()
  .regex(DOCUMENT_MIME_PATTERN, { error: 'media type must be lower-case type/subtype' });

/** The document types that the server converts. Never fails: one odd entry must not cost the whole configuration. */
export const acceptedDocumentMimesSchema = z
  .array(z.unknown())
  .catch([])
  .transform((values) => [...new Set(values.map(documentMimeOf).filter((mime) => mime !== null))]);

export const DOCUMENT_CONVERT_ROUTE = '/documents/convert';
export const DOCUMENT_CONVERT_PATH = `/${WIRE_VERSION}${DOCUMENT_CONVERT_ROUTE}`;
export const DOCUMENT_UPLOAD_CONTENT_TYPE = 'application/octet-stream';
export const DOCUMENT_EXTENSION_HEADER = 'x-document-extension';

export const documentExtensionSchema = z
  .string()
  .regex(/^\.[a-z0-9]{1,16}$/, { error: 'extension must look like .docx' });

/** What `DOCUMENT_EXTENSION_HEADER` says of a file; null leaves the header out. */
export function documentExtensionOf(fileName: string): string | null {
  const dot = fileName.lastIndexOf('.');
  if (dot <= 0) return null;
  const extension = fileName.slice(dot).toLowerCase();
  return documentExtensionSchema.safeParse(extension).success ? extension : null;
}

export const documentFailureCodes = [
  'unsupported_type',
  'no_text_layer',
  'empty_file',
  'too_large',
  'password_protected',
  'convert_failed',
  'timeout',
  'converter_unavailable',
  'quota_exceeded',
  'too_many_documents',
] as const;
export const documentFailureCodeSchema = z.enum(documentFailureCodes);
export type DocumentFailureCode = z.infer<typeof documentFailureCodeSchema>;

export const DOCUMENT_FAILURE_STATUS: Record<DocumentFailureCode, number> = {
  unsupported_type: 415,
  no_text_layer: 422,
  empty_file: 422,
  too_large: 413,
  password_protected: 422,
  convert_failed: 422,
  timeout: 504,
  converter_unavailable: 503,
  quota_exceeded: 429,
  too_many_documents: 429,
};

/** Refusals that pass by themselves. */
export const DOCUMENT_RETRYABLE: ReadonlySet<string> = new Set<DocumentFailureCode>([
  'timeout',
  'converter_unavailable',
  'quota_exceeded',
  'too_many_documents',
]);

/** How a status that several codes share is read when nothing else is known. */
export const SHARED_STATUS_READING: readonly (readonly [status: number, code: DocumentFailureCode])[] = [
  [429, 'quota_exceeded'],
];

/** What a bare status says. 422 is shared by five codes and says nothing. */
export const DOCUMENT_FAILURE_BY_STATUS: ReadonlyMap<number, DocumentFailureCode> = new Map([
  ...documentFailureCodes
    .map((code) => [DOCUMENT_FAILURE_STATUS[code], code] as const)
    .filter(([status], _, all) => all.filter(([other]) => other === status).length === 1),
  ...SHARED_STATUS_READING,
]);

export const documentRetrySchema = wholeNumber.min(1).max(86_400);

const retryHintFits = ({ error, retryAfterSeconds }: { error: string; retryAfterSeconds?: number | undefined }) =>
  retryAfterSeconds === undefined || DOCUMENT_RETRYABLE.has(error);
const retryHintIssue = {
  path: ['retryAfterSeconds'],
  error: 'only a refusal that passes on its own carries a retry hint',
};

export const documentFailureSchema = z
  .object({
    error: documentFailureCodeSchema,
    retryAfterSeconds: documentRetrySchema.optional(),
    /** The server is still preparing the file. */
    preparing: z.literal(true).optional(),
  })
  .refine(retryHintFits, retryHintIssue);
export type DocumentFailure = z.infer<typeof documentFailureSchema>;

/** Reads any answer of the converter that is not a success, also one that a proxy in between has written. */
export function readDocumentFailure(status: number, body: unknown): DocumentFailure {
  const stated = documentFailureSchema.safeParse(body);
  if (stated.success && DOCUMENT_FAILURE_STATUS[stated.data.error] === status) return stated.data;

  const error = DOCUMENT_FAILURE_BY_STATUS.get(status) ?? 'convert_failed';
  const retry = documentRetrySchema.safeParse(isJsonObject(body) ? body.retryAfterSeconds : undefined);
  return retry.success && DOCUMENT_RETRYABLE.has(error) ? { error, retryAfterSeconds: retry.data } : { error };
}

/** Ends the text of a document that the server has cut short. */
export const DOCUMENT_TRUNCATION_MARKER = '\n\n[Документ обрезан: показано не всё содержимое.]';
export const DOCUMENT_MAX_CHARS = 1_000_000_000;

/** Length of the document's own text, without the marker. */
export function deliveredCharsOf({ markdown, truncated }: { markdown: string; truncated: boolean }): number {
  return truncated ? Math.max(0, markdown.length - DOCUMENT_TRUNCATION_MARKER.length) : markdown.length;
}

const documentChars = wholeNumber.min(1).max(DOCUMENT_MAX_CHARS);

/** The text goes to a model as the whole document, so a mark or a count that disagrees makes it worthless. */
export const documentConversionSchema = z
  .object({
    markdown: z.string(),
    truncated: z.boolean(),
    /** Length of the whole text before any cut. */
    sourceChars: documentChars,
    tokensEstimate: documentChars,
  })
  .refine(({ markdown, truncated }) => truncated === markdown.endsWith(DOCUMENT_TRUNCATION_MARKER), {
    path: ['markdown'],
    error: 'the truncation marker must mark exactly a truncated document',
  })
  .refine((conversion) => /\S/.test(conversion.markdown.slice(0, deliveredCharsOf(conversion))), {
    path: ['markdown'],
    error: 'markdown must carry text',
  })
  .refine(
    (conversion) => {
      const delivered = deliveredCharsOf(conversion);
      return conversion.truncated ? delivered < conversion.sourceChars : delivered === conversion.sourceChars;
    },
    { path: ['truncated'], error: 'truncated disagrees with the character counts' },
  )
  .refine(
    ({ markdown, tokensEstimate }) => tokensEstimate <= markdown.length * 3 && tokensEstimate * 50 >= markdown.length,
    { path: ['tokensEstimate'], error: 'token estimate disagrees with the character count' },
  );
export type DocumentConversion = z.infer<typeof documentConversionSchema>;

export const DOCUMENT_SET_MAX_FILES = 20;
export const DOCUMENT_SET_MAX_FILE_BYTES = FILE_MAX_BYTES;
export const DOCUMENT_SET_NAME_MAX_CHARS = 255;

export const documentSetFailureCodes = [...documentFailureCodes, 'too_many_files', 'set_too_large'] as const;
export const documentSetFailureCodeSchema = z.enum(documentSetFailureCodes);

export const documentSetFailureSchema = z
  .object({ error: documentSetFailureCodeSchema, retryAfterSeconds: documentRetrySchema.optional() })
  .refine(retryHintFits, retryHintIssue);
export type DocumentSetFailure = z.infer<typeof documentSetFailureSchema>;

/** Counts whole characters, as stored names do: an emoji is one. */
export const setNameSchema = z
  .string()
  .regex(new RegExp(`^.{1,${DOCUMENT_SET_NAME_MAX_CHARS}}$`, 'su'))
  .regex(/^[ -~\u0080-\uffff]*$/, { error: 'a file name carries no control characters' });

export const documentSetRequestSchema = z.strictObject({
  files: z.array(z.strictObject({ name: setNameSchema, bytes: countSchema })).min(1),
});
export type DocumentSetRequest = z.infer<typeof documentSetRequestSchema>;

/** Places of files in the request. */
export const setIndicesSchema = z.array(wholeNumber.min(0).max(DOCUMENT_SET_MAX_FILES - 1)).min(1);

export const documentSetEntrySchema = z.union([
  z.strictObject({ files: setIndicesSchema, conversion: documentConversionSchema }),
  z.strictObject({ files: setIndicesSchema.length(1), failure: documentFailureSchema }),
]);

export const documentSetAnswerSchema = z.strictObject({ documents: z.array(documentSetEntrySchema).min(1) }).refine(
  ({ documents }) =>
    documents
      .flatMap(({ files }) => files)
      .sort((a, b) => a - b)
      .every((file, place) => file === place),
  { path: ['documents'], error: 'every file of the set must be in exactly one entry' },
);
export type DocumentSetAnswer = z.infer<typeof documentSetAnswerSchema>;

/*
 * Defines the wire contract of uploaded files: schemas for queries and answers, types inferred
 * from them, and functions that build the addresses. The schemas check data at run time and the
 * types follow them, so a shape is changed in the schema alone. Query parameters arrive as text,
 * so the numeric ones are converted by queryNumber before their range is checked. Addresses of a
 * single file start in fileRoute, which checks the id, and get their version prefix from
 * versioned.
 */
import { z } from 'zod';
import { pathSegment } from './box-requests.ts';
import { countSchema, msTimestamp } from './fields.ts';
import { FILE_ID_PATTERN } from './file-id.ts';
import { LIBRARY_QUERY_MAX_LENGTH } from './file-limits.ts';
import { fileNameSchema } from './file-names.ts';
import { WIRE_VERSION } from './versions.ts';

export const FILE_UPLOAD_ROUTE = '/files';
/**
 * A name ending in ROUTE or Route has no version prefix, and one ending in PATH or Path has it.
 */
export const FILE_UPLOAD_PATH = `/${WIRE_VERSION}${FILE_UPLOAD_ROUTE}`;
export const FILE_LIBRARY_PATH = FILE_UPLOAD_PATH;

/** Says who opens the document that a request converts; "1" stands for an attachment. */
export const DOCUMENT_OPENING_HEADER = 'x-orvanta-document-opening';
export const DOCUMENT_OPENING_FOR_TOOL = 'tool';

export { FILE_ID_PATTERN };
/**
 * Checks ids in bodies and, through fileRoute, ids that go into an address, so both accept the
 * same form.
 */
export const fileIdSchema = z.string().regex(FILE_ID_PATTERN);
/**
 * Without the m flag, $ matches only at the very end, so an id followed by a line break is
 * refused, as are upper-case digits.
 */
export const FILE_VERSION_ID_PATTERN = /^fv_[0-9a-f]{32}$/;

export const fileStoredSchema = z.object({
  fileId: fileIdSchema,
  versionId: z.string().regex(FILE_VERSION_ID_PATTERN),
  name: fileNameSchema,
  sizeBytes: countSchema,
});
export type FileStored = z.infer<typeof fileStoredSchema>;

export const fileUploadFailureCodeSchema = z.enum([
  'invalid_request',
  'length_required',
  'empty_file',
  'too_large',
  'upload_truncated',
  'upload_rejected',
  'storage_unavailable',
  'quota_exceeded',
]);
export type FileUploadFailureCode = z.infer<typeof fileUploadFailureCodeSchema>;

// The server keeps an image of each document, which is asked for its outline, text, tables, findings and summary.
export const IMAGE_ADDRESS_MAX_LENGTH = 256;
/** In tokens of the answer. */
export const IMAGE_BUDGET_MAX = 10_000_000;
export const IMAGE_FIND_OFFSET_MAX = 100_000_000;
export const FILE_FIND_QUERY_MAX_LENGTH = 256;
/** Names the state that an earlier answer was found in, so that the next page continues it. */
export const FILE_FIND_SNAPSHOT_PATTERN = /^[0-9a-f]{1,32}$/;

/** A number in a query string. Plain conversion would take an empty text for 0. */
const queryNumber = (rule: z.ZodNumber) =>
  z.preprocess((value) => (typeof value === 'string' && value.trim() !== '' ? Number(value) : value), rule).optional();

/**
 * The text "500" becomes the number 500. An empty text stays a text and is refused, while a
 * missing parameter is let through as undefined.
 */
const budget = queryNumber(countSchema.min(1).max(IMAGE_BUDGET_MAX));
/** A section, a block, table rows or a range, as the server has named it. */
const address = z.string().min(1).max(IMAGE_ADDRESS_MAX_LENGTH).optional();

export const fileOutlineQuerySchema = z.object({ budget, under: address, after: address });
export type FileOutlineQuery = z.infer<typeof fileOutlineQuerySchema>;

export const fileReadQuerySchema = z.object({ budget, address });
export type FileReadQuery = z.infer<typeof fileReadQuerySchema>;

/**
 * The query is trimmed before its length is checked, so spaces alone are refused. The text "false"
 * becomes the boolean false, which a plain conversion would turn into true; a missing exact stays
 * undefined.
 */
export const threadFilesFindQuerySchema = z.object({
  query: z.string().trim().min(1).max(FILE_FIND_QUERY_MAX_LENGTH),
  exact: z
    .enum(['true', 'false'])
    .transform((text) => text === 'true')
    .optional(),
  offset: queryNumber(countSchema.max(IMAGE_FIND_OFFSET_MAX)),
  snapshot: z.string().regex(FILE_FIND_SNAPSHOT_PATTERN).optional(),
  budget,
});
export type ThreadFilesFindQuery = z.infer<typeof threadFilesFindQuerySchema>;

/**
 * Extends the thread search, so a parameter added there is accepted here too.
 */
export const fileFindQuerySchema = threadFilesFindQuerySchema.extend({ under: address });
export type FileFindQuery = z.infer<typeof fileFindQuerySchema>;

/**
 * The offset has only the bounds of countSchema, without the cap that the searches put on theirs.
 */
export const fileTablesQuerySchema = z.object({ budget, offset: queryNumber(countSchema) });
export type FileTablesQuery = z.infer<typeof fileTablesQuerySchema>;

export const fileSummaryQuerySchema = z.object({ address });
export type FileSummaryQuery = z.infer<typeof fileSummaryQuerySchema>;

/**
 * Shared by the image answer and the summary answer, so a state added here appears in both. The
 * const assertion keeps the list a tuple of distinct members instead of an array of one mixed
 * type.
 */
const imageStates = [
  z.object({ state: z.literal('ready'), text: z.string() }),
  z.object({ state: z.literal('preparing') }),
  z.object({ state: z.literal('failed'), reason: z.string() }),
  z.object({ state: z.literal('unsupported') }),
] as const;

export const fileImageAnswerSchema = z.discriminatedUnion('state', imageStates);
export type FileImageAnswer = z.infer<typeof fileImageAnswerSchema>;

/**
 * The last two states belong to summaries alone: an answer in the state "building" passes here and
 * fails fileImageAnswerSchema.
 */
export const fileSummaryAnswerSchema = z.discriminatedUnion('state', [
  ...imageStates,
  z.object({ state: z.literal('building') }),
  z.object({ state: z.literal('none') }),
]);
export type FileSummaryAnswer = z.infer<typeof fileSummaryAnswerSchema>;

export const fileImageBadAddressSchema = z.object({ error: z.literal('bad_address'), message: z.string() });

export const fileThreadLinkStateSchema = z.object({ linked: z.boolean() });

export const fileLinkedBySchema = z.enum(['user', 'model']);
export type FileLinkedBy = z.infer<typeof fileLinkedBySchema>;
/**
 * An empty object reads as a link made by the user, so a link made by the model has to say so.
 */
export const fileLinkBodySchema = z.object({ linkedBy: fileLinkedBySchema.default('user') });

/** Put into the library by itself, or attached in a chat. */
export const libraryFileOriginSchema = z.enum(['library', 'attachment']);
export const LIBRARY_MATCHED_COLUMNS_MAX = 20;

export const libraryFileSchema = z.object({
  fileId: fileIdSchema,
  name: fileNameSchema,
  sizeBytes: countSchema,
  origin: libraryFileOriginSchema,
  createdAtMs: msTimestamp,
  trashedAtMs: msTimestamp.nullable(),
  expiresAtMs: msTimestamp.nullable(),
  /** Columns of the file's tables that the search has found. */
  matchedColumns: z.array(z.string()).max(LIBRARY_MATCHED_COLUMNS_MAX).optional(),
});
export type LibraryFile = z.infer<typeof libraryFileSchema>;

export const libraryFileListSchema = z.object({ files: z.array(libraryFileSchema) });

export const libraryViewSchema = z.enum(['files', 'trash']);
export type LibraryView = z.infer<typeof libraryViewSchema>;

export const FILE_THREAD_ID_MAX_LENGTH = 128;

export const libraryListQuerySchema = z.object({
  view: libraryViewSchema.default('files'),
  q: z.string().max(LIBRARY_QUERY_MAX_LENGTH).optional(),
  /** Only the files linked to this thread. */
  threadId: z.string().min(1).max(FILE_THREAD_ID_MAX_LENGTH).optional(),
});
/**
 * This is the input type, unlike the other types here: view has a default, so a caller of
 * libraryListUrl may leave it out, though a parsed query has it.
 */
export type LibraryListQuery = z.input<typeof libraryListQuerySchema>;

/** What uses a file. */
export const fileUsageSchema = z.object({
  threads: z.array(z.object({ threadId: z.string(), title: z.string().nullable() })),
  dashboards: z.array(z.object({ artifactId: z.string(), title: z.string() })),
  datasets: z
    .array(
      z.object({
        datasetId: z.string(),
        name: z.string(),
        /** It outlives the file. */
        survives: z.boolean().default(false),
      }),
    )
    .default([]),
});
/**
 * Describes the parsed value, in which datasets and survives are present even if the sender left
 * them out.
 */
export type FileUsage = z.infer<typeof fileUsageSchema>;

/** The file only, or also everything computed from it. */
export const fileDeleteModeSchema = z.enum(['file', 'derived']);
export type FileDeleteMode = z.infer<typeof fileDeleteModeSchema>;

export const fileDeletedSchema = z.object({ file: libraryFileSchema, usage: fileUsageSchema });
export type FileDeleted = z.infer<typeof fileDeletedSchema>;

export const fileReplacedSchema = z.object({
  file: fileStoredSchema,
  /** The bytes were those of the current version: nothing was replaced. */
  unchanged: z.boolean(),
  /** The update that the server has started of the dashboards built on the file. */
  refreshId: z.string().nullable(),
});
export type FileReplaced = z.infer<typeof fileReplacedSchema>;

/**
 * Throws when the id doesn't match FILE_ID_PATTERN, before an address is made. The id isn't
 * escaped afterwards, so the pattern must admit only characters that can stand in a path segment.
 */
const fileRoute = (fileId: string) => `${FILE_UPLOAD_ROUTE}/${fileIdSchema.parse(fileId)}`;
const versioned = (route: string) => `/${WIRE_VERSION}${route}`;

export const fileConvertRoute = (fileId: string) => `${fileRoute(fileId)}/convert`;
export const fileConvertPath = (fileId: string) => versioned(fileConvertRoute(fileId));
export const fileVersionsRoute = (fileId: string) => `${fileRoute(fileId)}/versions`;
export const fileVersionsPath = (fileId: string) => versioned(fileVersionsRoute(fileId));

/**
 * The result already has the version prefix. The builders below only append to it and must not
 * pass it through versioned again, which would put the prefix in twice.
 */
export const fileItemPath = (fileId: string) => versioned(fileRoute(fileId));
export const fileUsagePath = (fileId: string) => `${fileItemPath(fileId)}/usage`;
export const fileSavePath = (fileId: string) => `${fileItemPath(fileId)}/save`;
export const fileRestorePath = (fileId: string) => `${fileItemPath(fileId)}/restore`;
export const fileContentPath = (fileId: string) => `${fileItemPath(fileId)}/content`;
/**
 * The mode goes in unescaped because its type allows just two plain words; that is checked at
 * compile time only.
 */
export const fileDeletePath = (fileId: string, mode: FileDeleteMode) => `${fileItemPath(fileId)}?mode=${mode}`;
/**
 * The file id is checked against its pattern, while the thread id is escaped as a path segment.
 */
export const fileThreadLinkPath = (fileId: string, threadId: string) =>
  `${fileItemPath(fileId)}/threads/${pathSegment(threadId)}`;

export const fileOutlinePath = (fileId: string) => `${fileItemPath(fileId)}/outline`;
export const fileReadPath = (fileId: string) => `${fileItemPath(fileId)}/read`;
export const fileFindPath = (fileId: string) => `${fileItemPath(fileId)}/find`;
export const fileTablesPath = (fileId: string) => `${fileItemPath(fileId)}/tables`;
export const fileSummaryPath = (fileId: string) => `${fileItemPath(fileId)}/summary`;
/**
 * The fixed word "threads" stands where the other addresses have a file id.
 */
export const threadFilesFindPath = (threadId: string) => `${FILE_LIBRARY_PATH}/threads/${pathSegment(threadId)}/find`;

/**
 * Builds the address of a library listing and leaves out what the schema would fill in anyway. The
 * trash view with the search "a b" gives the library path followed by "?view=trash&q=a+b".
 */
export function libraryListUrl({ view, q, threadId }: LibraryListQuery): string {
  // An unset or empty value makes its entry falsy, and the filter below drops it. This matters for
  // threadId, as the schema refuses an empty one.
  const query = [
    view === 'trash' && `view=${view}`,
    q && `q=${formValue(q)}`,
    threadId && `threadId=${formValue(threadId)}`,
  ];
  // With no parameters the joined query is an empty text; the second filter removes it, so the
  // address doesn't end in a lone question mark.
  return [FILE_LIBRARY_PATH, query.filter(Boolean).join('&')].filter(Boolean).join('?');
}

/** A value as a form sends it. */
function formValue(text: string): string {
  // Each mark it is called for has a code of at least 33, so the hexadecimal form has two digits
  // without padding: "~" is 126 and gives "%7E".
  const escaped = (mark: string) => `%${mark.charCodeAt(0).toString(16).toUpperCase()}`;
  // A lone surrogate would make encodeURIComponent throw, so toWellFormed replaces it first. The
  // marks in the pattern are those that encodeURIComponent leaves alone and a form escapes. Spaces
  // become plus signs last, when a real plus is already "%2B": "a b+c" gives "a+b%2Bc".
  return encodeURIComponent(text.toWellFormed())
    .replace(/[!'()~]/g, escaped)
    .replaceAll('%20', '+');
}

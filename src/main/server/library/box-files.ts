/*
 * Reads and changes a person's library files over HTTP and turns what comes back into results
 * instead of exceptions. The JSON requests share one path: a URL is built, askBox sends it, and
 * readAnswer checks status and body against a schema. File content takes a separate route through
 * boxFetch, since its body is raw bytes. On top of that sits a small chat-link layer with the
 * opposite failure style: linking and unlinking throw, while listing gives null.
 */
import { z } from 'zod';
import { LIBRARY_LIST_LIMIT } from '../../../contract/file-limits.ts';
import { decodeFileName, FILE_NAME_HEADER } from '../../../contract/file-names.ts';
import {
  type FileDeleted,
  type FileDeleteMode,
  type FileUsage,
  fileContentPath,
  fileDeletedSchema,
  fileDeletePath,
  fileItemPath,
  fileRestorePath,
  fileSavePath,
  fileThreadLinkPath,
  fileUsagePath,
  fileUsageSchema,
  type LibraryFile,
  type LibraryListQuery,
  libraryFileListSchema,
  libraryFileSchema,
  libraryListQuerySchema,
  libraryListUrl,
} from '../../../contract/files.ts';
import { refusal, success } from '../../../shared/result.ts';
import { askBox, type BoxAccess, boxFetch, pathOf } from '../box-fetch.ts';
import { type ReadResult, readAnswer, readBytes } from './read-answer.ts';

/**
 * Used for the content download alone; the JSON requests here name no timeout of their own.
 */
const CONTENT_TIMEOUT_MS = 120_000;

/** The person's files on the organisation's server. */
export interface BoxFiles {
  list(query?: LibraryListQuery): Promise<ReadResult<readonly LibraryFile[]>>;
  get(fileId: string): Promise<ReadResult<LibraryFile>>;
  usage(fileId: string): Promise<ReadResult<FileUsage>>;
  /** Keeps a chat's file in the library. */
  save(fileId: string): Promise<ReadResult<LibraryFile>>;
  remove(fileId: string, mode: FileDeleteMode): Promise<ReadResult<FileDeleted>>;
  restore(fileId: string): Promise<ReadResult<LibraryFile>>;
  unlink(fileId: string, threadId: string): Promise<ReadResult<null>>;
  content(fileId: string): Promise<ReadResult<{ readonly name: string; readonly bytes: Uint8Array }>>;
}

/**
 * Unwraps the answer's files field during validation, so list yields a bare array while the schema
 * still checks the whole body.
 */
const filesSchema = libraryFileListSchema.transform(({ files }) => files);

export function boxFiles(access: BoxAccess): BoxFiles {
  // Takes the path as a function so that building it runs inside pathOf. A null from there becomes
  // not_found and no request is sent. For list, the parsing of the query runs in there too.
  const ask = async <Value>(method: string, path: () => string, schema: z.ZodType<Value>, expected?: number) => {
    const named = pathOf(path);
    return named === null
      ? refusal('not_found')
      : readAnswer(await askBox(access, { method, path: named }), schema, expected);
  };

  return {
    list: (query = {}) => ask('GET', () => libraryListUrl(libraryListQuerySchema.parse(query)), filesSchema),
    get: (fileId) => ask('GET', () => fileItemPath(fileId), libraryFileSchema),
    usage: (fileId) => ask('GET', () => fileUsagePath(fileId), fileUsageSchema),
    save: (fileId) => ask('POST', () => fileSavePath(fileId), libraryFileSchema),
    remove: (fileId, mode) => ask('DELETE', () => fileDeletePath(fileId, mode), fileDeletedSchema),
    restore: (fileId) => ask('POST', () => fileRestorePath(fileId), libraryFileSchema),
    // Success here is a 204 with a null body; a 200 would be read as unreachable.
    unlink: (fileId, threadId) => ask('DELETE', () => fileThreadLinkPath(fileId, threadId), z.null(), 204),

    async content(fileId) {
      const path = pathOf(() => fileContentPath(fileId));
      if (path === null) return refusal('not_found');
      // readBytes gives a Uint8Array for status 200 and parsed JSON for other statuses. A 500
      // therefore fails the instanceof check below and ends as unreachable.
      const answer = await boxFetch(access, { path, timeoutMs: CONTENT_TIMEOUT_MS }, readBytes);
      if (answer.outcome !== 'response') return refusal('unreachable');
      if (answer.status === 404) return refusal('not_found');
      const { headers, body: bytes } = answer;
      // The server takes no empty files: one that comes empty has been lost on the way.
      if (!(bytes instanceof Uint8Array) || bytes.length === 0) return refusal('unreachable');
      return success({ name: decodeFileName(headers.get(FILE_NAME_HEADER)) ?? 'file', bytes });
    },
  };
}

/** Which files of the person hold to a chat on the server. What it didn't do fails. */
export interface ThreadFiles {
  linkFileToThread(fileId: string, threadId: string): Promise<void>;
  /** A link that is already gone counts as removed. */
  unlinkFileFromThread(fileId: string, threadId: string): Promise<void>;
  /** Null when the server doesn't tell them all. */
  listThreadFiles(threadId: string): Promise<readonly string[] | null>;
}

export function threadFiles(access: BoxAccess): ThreadFiles {
  const files = boxFiles(access);
  return {
    async linkFileToThread(fileId, threadId) {
      // Asks the server directly and not through boxFiles, so that the error can carry the raw
      // outcome or status, such as 404, which a ReadResult would have folded into a reason.
      const answer = await askBox(access, { method: 'POST', path: fileThreadLinkPath(fileId, threadId) });
      if (answer.outcome !== 'response') throw new Error(`File link was not stored (${answer.outcome})`);
      if (answer.status >= 300) throw new Error(`File link was not stored (${answer.status})`);
    },
    async unlinkFileFromThread(fileId, threadId) {
      const removed = await files.unlink(fileId, threadId);
      // What is left to throw is unreachable, which covers a lost connection, a 5xx and a 404
      // without the not_found body.
      if (!removed.ok && removed.reason !== 'not_found') {
        throw new Error(`File link was not removed (${removed.reason})`);
      }
    },
    async listThreadFiles(threadId) {
      const listed = await files.list({ view: 'files', threadId });
      // A list that reaches the limit may have been cut off there, so it counts as incomplete: one
      // file fewer than the limit gives the ids, exactly the limit gives null.
      return listed.ok && listed.value.length < LIBRARY_LIST_LIMIT ? listed.value.map(({ fileId }) => fileId) : null;
    },
  };
}

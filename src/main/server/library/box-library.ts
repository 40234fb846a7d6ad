/*
 * Lets the agent link, convert, read, search and store files on the server, and reports failures
 * as values the caller can branch on. A method builds a path, sends it with askBox and hands the
 * answer to a reader that maps status and body to an outcome. Link calls use the shared
 * readAnswer; conversions and document parts have readers of their own, because their failures
 * carry more detail. The object keeps no state besides the access it was given.
 */
import { z } from 'zod';
import {
  DOCUMENT_UPLOAD_CONTENT_TYPE,
  type DocumentConversion,
  type DocumentFailureCode,
  documentConversionSchema,
  documentFailureSchema,
  readDocumentFailure,
} from '../../../contract/documents.ts';
import { DOCUMENT_READ_TIMEOUT_MS, FILE_STORE_TIMEOUT_MS } from '../../../contract/file-limits.ts';
import { encodeFileName, FILE_NAME_HEADER } from '../../../contract/file-names.ts';
import {
  DOCUMENT_OPENING_FOR_TOOL,
  DOCUMENT_OPENING_HEADER,
  FILE_UPLOAD_PATH,
  type FileLinkedBy,
  type FileSummaryAnswer,
  fileConvertPath,
  fileFindPath,
  fileImageAnswerSchema,
  fileImageBadAddressSchema,
  fileOutlinePath,
  fileReadPath,
  fileStoredSchema,
  fileSummaryAnswerSchema,
  fileSummaryPath,
  fileTablesPath,
  fileThreadLinkPath,
  fileThreadLinkStateSchema,
  threadFilesFindPath,
} from '../../../contract/files.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { askBox, type BoxAccess, type BoxJsonAnswer } from '../box-fetch.ts';
import { isMissing, readAnswer } from './read-answer.ts';

/** What can be asked of a document, by where it is asked for. The last one names a chat in place of a file. */
const IMAGE_PATHS = {
  outline: fileOutlinePath,
  read: fileReadPath,
  find: fileFindPath,
  summary: fileSummaryPath,
  tables: fileTablesPath,
  find_in_chat: threadFilesFindPath,
} as const;
/**
 * Derived from the table's keys, so a new entry there becomes a valid kind at once. It is then
 * read as an ordinary image answer unless readImage treats it apart, as it does summary.
 */
export type ImageKind = keyof typeof IMAGE_PATHS;

/** A part of a document as the model reads it, or why there is none. */
export type DocumentImage =
  | FileSummaryAnswer
  | { readonly state: 'bad_address'; readonly message: string }
  | { readonly state: 'invalid_args' | 'not_found' | 'unavailable' | 'unreachable' };

/**
 * Adds to the converter's own failure codes the cases that say nothing about the document itself:
 * not ready yet, no such file, no answer from the server.
 */
export type ConversionFailure = DocumentFailureCode | 'preparing' | 'not_found' | 'server_unreachable';
export type Conversion = Result<Pick<DocumentConversion, 'markdown' | 'truncated'>, ConversionFailure>;

/** The person's files on the organisation's server, as the agent uses them. */
export interface BoxLibrary {
  /**
   * A missing file and a missing link are told apart: not_linked needs a 200 answer that says so,
   * while not_found comes from a 404 with the matching error body.
   */
  linkState(fileId: string, threadId: string): Promise<'linked' | 'not_linked' | 'not_found' | 'unreachable'>;
  /** Also where the server doesn't know the chat yet. */
  link(fileId: string, threadId: string): Promise<'linked' | 'not_found' | 'unreachable'>;
  convert(fileId: string, signal: AbortSignal): Promise<Conversion>;
  /**
   * Failures come back as a state in the same union as the content, so callers switch on state and
   * need no separate error branch.
   */
  image(
    kind: ImageKind,
    target: string,
    params: Readonly<Record<string, string>>,
    signal: AbortSignal,
  ): Promise<DocumentImage>;
  /** Gives the new file's id. */
  store(bytes: Uint8Array, name: string): Promise<Result<string, 'unreachable' | 'too_large' | 'refused'>>;
}

export function boxLibrary(access: BoxAccess): BoxLibrary {
  return {
    async linkState(fileId, threadId) {
      const answer = await askBox(access, { path: fileThreadLinkPath(fileId, threadId) });
      const state = readAnswer(answer, fileThreadLinkStateSchema);
      // The two refusal reasons are also members of this method's return type, so they pass
      // through unchanged.
      if (!state.ok) return state.reason;
      return state.value.linked ? 'linked' : 'not_linked';
    },

    async link(fileId, threadId) {
      // Tells the server that the model made the link, not the person.
      const json: { readonly linkedBy: FileLinkedBy } = { linkedBy: 'model' };
      const answer = await askBox(access, { method: 'POST', path: fileThreadLinkPath(fileId, threadId), json });
      // Linking succeeds with 204 and a null body. Any other status is unreachable, apart from a
      // 404 that names the file as not found.
      const linked = readAnswer(answer, z.null(), 204);
      return linked.ok ? 'linked' : linked.reason;
    },

    async convert(fileId, signal) {
      const headers = { [DOCUMENT_OPENING_HEADER]: DOCUMENT_OPENING_FOR_TOOL };
      const path = fileConvertPath(fileId);
      return readConversion(
        await askBox(access, { method: 'POST', path, headers, timeoutMs: DOCUMENT_READ_TIMEOUT_MS, signal }),
      );
    },

    async image(kind, target, params, signal) {
      // String serves as the filter because a URLSearchParams object is truthy even when empty,
      // while its text is then ''. With { budget: '10' } the path ends in ?budget=10; with {} the
      // second part drops out and no question mark is added.
      const path = [IMAGE_PATHS[kind](target), new URLSearchParams(params)].filter(String).join('?');
      return readImage(kind, await askBox(access, { path, timeoutMs: DOCUMENT_READ_TIMEOUT_MS, signal }));
    },

    async store(bytes, name) {
      const headers = { 'content-type': DOCUMENT_UPLOAD_CONTENT_TYPE, [FILE_NAME_HEADER]: encodeFileName(name) };
      const request = { method: 'POST', path: FILE_UPLOAD_PATH, headers, body: bytes };
      const answer = await askBox(access, { ...request, timeoutMs: FILE_STORE_TIMEOUT_MS });
      if (answer.outcome !== 'response') return refusal('unreachable');
      // Decided by status before the body is looked at, so a 413 with no body at all still counts
      // as too_large.
      if (answer.status === 413) return refusal('too_large');
      const stored = fileStoredSchema.safeParse(answer.body);
      // Needs both the 201 and a readable body, because the new id comes from that body. A 507
      // ends as refused, and so does a 201 whose body doesn't fit the schema.
      return answer.status === 201 && stored.success ? success(stored.data.fileId) : refusal('refused');
    },
  };
}

/**
 * Checks run from the outside in: no response, then a missing file, then a failure the converter
 * explains, then the body itself.
 */
function readConversion(answer: BoxJsonAnswer): Conversion {
  if (answer.outcome !== 'response') return refusal('server_unreachable');
  // Must come before the general failure branch, which would otherwise read this 404 as a document
  // failure.
  if (isMissing(answer)) return refusal('not_found');
  const { status, body } = answer;
  if (status !== 200) {
    // The preparing flag wins over the error code: a 503 with converter_unavailable and preparing
    // set to true becomes preparing, which tells the caller that the converter is on its way.
    const { error, preparing } = readDocumentFailure(status, body);
    return refusal(preparing ? 'preparing' : error);
  }
  const conversion = documentConversionSchema.safeParse(body);
  // A 200 with an unfitting body, such as one with markdown alone, is reported as a failed
  // conversion and not as a lost server.
  return conversion.success ? success(conversion.data) : refusal('convert_failed');
}

/**
 * Tries the statuses it understands in turn. A body that doesn't fit its status is not an error at
 * that point but falls through to the last line, where it ends as unreachable.
 */
function readImage(kind: ImageKind, answer: BoxJsonAnswer): DocumentImage {
  if (answer.outcome !== 'response') return { state: 'unreachable' };
  if (isMissing(answer)) return { state: 'not_found' };
  const { status, body } = answer;
  if (status === 200) {
    // The summary schema also accepts the state building; for other kinds that state fails to
    // parse.
    const image = (kind === 'summary' ? fileSummaryAnswerSchema : fileImageAnswerSchema).safeParse(body);
    if (image.success) return image.data;
  }
  if (status === 400) return { state: 'invalid_args' };
  if (status === 422) {
    const refused = fileImageBadAddressSchema.safeParse(body);
    if (refused.success) return { state: 'bad_address', message: refused.data.message };
  }
  // When parsing fails, data is undefined and the comparison is false, so a bare 503 from
  // something on the way is unreachable and not unavailable.
  const isUnavailable = status === 503 && documentFailureSchema.safeParse(body).data?.error === 'converter_unavailable';
  return { state: isUnavailable ? 'unavailable' : 'unreachable' };
}

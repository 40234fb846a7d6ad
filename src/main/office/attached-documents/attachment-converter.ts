/*
 * Turns attached files into text through the server, by one of two routes. The usual route stores
 * the file and converts it by its id; the other sends the bytes for conversion alone and is the
 * fallback when storing fails and the file's kind and size allow it. Both send their requests
 * through ask, which waits out a short quota limit, and both read replies through readingOf, so
 * failures come back as refusals with words for the person. The attachment store is shared with
 * the caller and is told when an id turns out to be gone.
 */
import {
  DOCUMENT_CONVERT_PATH,
  DOCUMENT_EXTENSION_HEADER,
  DOCUMENT_UPLOAD_CONTENT_TYPE,
  type DocumentFailure,
  documentConversionSchema,
  documentExtensionOf,
  readDocumentFailure,
} from '../../../contract/documents.ts';
import { DOCUMENT_MAX_BYTES, DOCUMENT_READ_TIMEOUT_MS } from '../../../contract/file-limits.ts';
import { DOCUMENT_OPENING_HEADER, fileConvertPath, fileItemPath, libraryFileSchema } from '../../../contract/files.ts';
import { isImageableFile } from '../../../contract/text-documents.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import type { DocumentText } from '../../../shared/document-reading.ts';
import { type Refusal, type Result, refusal, success } from '../../../shared/result.ts';
import type { ServerSession } from '../../server/connection/server-session.ts';
import { sessionAnswer } from '../../server/session-answer.ts';
import { pause } from '../../time/clock.ts';
import type { AcceptedAttachment } from './accepted-attachment.ts';
import { type AttachmentStore, NOT_STORED, STORE_UNREACHABLE } from './attachment-store.ts';
import { refusalMessage } from './document-refusals.ts';

const SIZE_TIMEOUT_MS = 15_000;
/**
 * Retries come on top of the first request, so a file is asked about three times at most per call
 * of ask.
 */
const QUOTA_RETRIES = 2;
/**
 * Caps what the server names: with retryAfterSeconds at 30 the wait is 10 seconds, so two retries
 * add 20 seconds at most.
 */
const QUOTA_WAIT_MAX_SECONDS = 10;
/** What was stored earlier may have been deleted on the server since. */
const ROUNDS = 2;

const UNREACHABLE = 'Сервер недоступен. Документ не прочитан.';
const INCOMPLETE = 'Сервер не смог прочитать документ целиком.';

/** Has the server make text of attached files; fails only when the signal is aborted. */
interface AttachmentConverter {
  /** Stores the file first. */
  convert(file: AcceptedAttachment, signal: AbortSignal): Promise<Result<DocumentText>>;
  /** Keeps nothing of it at the server. */
  convertUploaded(file: UploadedFile, signal: AbortSignal): Promise<Result<DocumentText>>;
  /** Null when the server doesn't hold the file any more. */
  convertStored(file: StoredAttachment, signal: AbortSignal): Promise<Result<DocumentText> | null>;
}

/**
 * No key is needed here, because nothing is remembered about a file that isn't stored.
 */
export type UploadedFile = Pick<AcceptedAttachment, 'name' | 'bytes'>;

interface StoredAttachment {
  readonly name: string;
  readonly fileId: string;
  /** Where it isn't given, the server is asked once it matters. */
  readonly sizeBytes?: number;
}

interface AttachmentConverterDeps extends Pick<ServerSession, 'postBytes' | 'get'> {
  readonly attachments: AttachmentStore;
}

export function createAttachmentConverter({
  postBytes,
  get,
  attachments,
}: AttachmentConverterDeps): AttachmentConverter {
  // Other failures are returned at once for the caller to judge; only quota_exceeded is worth a
  // repeat. When the retries are used up, the last reply is returned as it is.
  const ask = async (path: string, bytes: Uint8Array, headers: Record<string, string>, signal: AbortSignal) => {
    for (let retriesLeft = QUOTA_RETRIES; ; retriesLeft -= 1) {
      signal.throwIfAborted();
      const reply = await postBytes(path, bytes, headers, DOCUMENT_READ_TIMEOUT_MS, signal);
      const failure = failureOf(reply);
      if (failure?.error !== 'quota_exceeded' || retriesLeft === 0) return reply;
      // A server that names no time is asked again after one second. The signal goes along so that
      // an abort ends the wait too.
      await pause(Math.min(failure.retryAfterSeconds ?? 1, QUOTA_WAIT_MAX_SECONDS) * 1000, signal);
    }
  };

  // An unknown size becomes 0, which doesn't count as long, so the caller then reports the failure
  // instead of promising that the file is being prepared.
  const sizeOf = async (fileId: string, signal: AbortSignal) => {
    const reply = await get(fileItemPath(fileId), SIZE_TIMEOUT_MS, signal);
    const file = reply.outcome === 'response' ? libraryFileSchema.safeParse(reply.body) : null;
    return file?.data?.sizeBytes ?? 0;
  };

  const convertStored = async ({ name, fileId, sizeBytes }: StoredAttachment, signal: AbortSignal) => {
    // The body is empty because the server already has the bytes under this id.
    const reply = await ask(fileConvertPath(fileId), new Uint8Array(), { [DOCUMENT_OPENING_HEADER]: '1' }, signal);
    if (reply.outcome === 'response' && reply.status === 404) {
      // Without this the store would go on handing out the dead id, and the next round of convert
      // would fail the same way.
      attachments.forget(fileId);
      return null;
    }
    const failure = failureOf(reply);
    const isLate = failure?.error === 'timeout' || failure?.error === 'converter_unavailable';
    // The size is looked up only after a late reply, and only when the caller didn't give it,
    // which saves a request in the usual case.
    if (isLate && takesLong(sizeBytes ?? (await sizeOf(fileId, signal)))) {
      // A success without text: the server may still finish a large file, and the id lets the
      // caller ask about it later.
      return success({ markdown: '', truncated: false, tokensEstimate: 0, fileId, preparing: true } as const);
    }
    const reading = readingOf(reply);
    if (!reading.ok) return reading;
    // A cut text is refused only for files that isImageableFile accepts. Others, such as a CSV
    // table, pass with truncated set, so that their beginning can be used.
    const isCut = reading.value.truncated && isImageableFile(name);
    return isCut ? refusal(INCOMPLETE) : success({ ...reading.value, fileId });
  };

  const convertUploaded = async ({ name, bytes }: UploadedFile, signal: AbortSignal) => {
    const extension = documentExtensionOf(name);
    const headers = {
      'content-type': DOCUMENT_UPLOAD_CONTENT_TYPE,
      ...(extension !== null && { [DOCUMENT_EXTENSION_HEADER]: extension }),
    };
    return readingOf(await ask(DOCUMENT_CONVERT_PATH, bytes, headers, signal));
  };

  const convert = async (file: AcceptedAttachment, signal: AbortSignal) => {
    const { name, bytes } = file;
    // Stands if both rounds store the file and then find it missing; a failed store replaces it
    // with its own reason.
    let notStored: Refusal = refusal(NOT_STORED);
    // The second round serves an id that was remembered but is gone: the first gets null and
    // forgets it, the second uploads the file anew.
    for (let round = 0; round < ROUNDS; round += 1) {
      const stored = await attachments.store(file, signal);
      if (!stored.ok) {
        notStored = stored;
        break;
      }
      const reading = await convertStored({ name, fileId: stored.value, sizeBytes: bytes.length }, signal);
      if (reading) return reading;
    }
    if (isImageableFile(name)) return notStored;
    // A file over the limit would outlast the wait, and without an id nobody could ask for it
    // later, so it is refused. A smaller one is converted without being stored, and its result
    // carries no fileId.
    return takesLong(bytes.length) ? refusal(STORE_UNREACHABLE) : convertUploaded(file, signal);
  };

  return { convert, convertUploaded, convertStored };
}

/** Longer than the server converts while one waits. */
const takesLong = (sizeBytes: number) => sizeBytes > DOCUMENT_MAX_BYTES;

/**
 * Null covers both a 200 and no response at all; readingOf tells those two apart.
 */
function failureOf(reply: BoxReply): DocumentFailure | null {
  return reply.outcome === 'response' && reply.status !== 200 ? readDocumentFailure(reply.status, reply.body) : null;
}

function readingOf(reply: BoxReply): Result<DocumentText> {
  const answer = sessionAnswer(reply, UNREACHABLE);
  if (!answer.ok) return answer;
  const { status, body } = answer.value;
  if (status !== 200) return refusal(refusalMessage(readDocumentFailure(status, body)));
  const conversion = documentConversionSchema.safeParse(body);
  // A 200 with a body that doesn't fit the contract is treated as a failed conversion, not as an
  // empty document.
  if (!conversion.success) return refusal(refusalMessage({ error: 'convert_failed' }));
  const { markdown, truncated, tokensEstimate } = conversion.data;
  return success({ markdown, truncated, tokensEstimate });
}

import {
  FILE_PREPARE_WAIT_MAX_MS,
  MESSAGE_FILES_FAILURES_TOLERATED_MS,
  MESSAGE_FILES_WAIT_MAX_MS,
} from '../../../contract/file-limits.ts';
import { isImageableFile } from '../../../contract/text-documents.ts';
import type { DocumentRequest, DocumentText } from '../../../shared/document-reading.ts';
import { limitRunning } from '../../../shared/limit-running.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { readAsDataUrl } from './read-as-data-url.ts';

export const NOT_READ = 'Файл не удалось прочитать.';
export const DOCUMENT_READ_TOO_LONG = 'Документ читается слишком долго.';
const GONE_AT_SERVER = 'Файла больше нет на сервере. Прикрепите его ещё раз.';
const SERVER_AWAY = 'Сервер недоступен. Файл хранится там: откройте чат позже.';
export const FILE_STILL_PREPARING = 'Файл ещё готовится на сервере: его текста в этом сообщении нет.';

/** A question that came back sooner is followed by a pause. */
const PREPARATION_POLL_MIN_MS = 1000;
const PREPARATION_BUSY_PAUSE_MS = 2000;

/** On its way a file takes several times its size in memory. */
const FILES_SENT_AT_ONCE = 2;
const inTurn = limitRunning(FILES_SENT_AT_ONCE);

export type DocumentReading = Result<DocumentText>;

/** Both settle and never fail. */
export interface DocumentOnItsWay {
  /** The server's name for the file as soon as it holds it, or null when it doesn't. */
  readonly stored: Promise<string | null>;
  readonly reading: Promise<DocumentReading>;
}

/** At least one of the two is there. */
export interface DocumentSource {
  readonly name: string;
  readonly file: File | null;
  /** The server's name for the file, if it is known to hold it. */
  readonly fileId: string | null;
}

/** Has the server keep a document and make text of it; ends early once the document isn't wanted any more. */
export function readThroughServer(source: DocumentSource, readingId: string, wanted: () => boolean): DocumentOnItsWay {
  let tellStored = (_fileId: string | null) => {};
  const stored = new Promise<string | null>((resolve) => {
    tellStored = resolve;
  });
  const reading = read(source, readingId, wanted, tellStored).catch((error: unknown) => {
    console.error(error);
    return refusal(NOT_READ);
  });
  return { stored, reading: reading.finally(() => tellStored(null)) };
}

async function read(
  { name, file, fileId: known }: DocumentSource,
  readingId: string,
  wanted: () => boolean,
  tellStored: (fileId: string | null) => void,
): Promise<DocumentReading> {
  const { chat } = bridge();
  const fileId = known ?? (file && (await store(file, readingId, wanted)));
  if (!wanted()) return refusal(NOT_READ);
  tellStored(fileId);
  if (fileId !== null) {
    const refused = await untilPrepared(fileId, readingId, wanted);
    if (refused !== null) return refusal(refused);
    if (!wanted()) return refusal(NOT_READ);
    const reading = await chat.readStoredDocument({ filename: name, readingId, fileId });
    if (!reading.ok) return reading;
    if (reading.value) return stillPreparingNote(success(reading.value), name);
  }
  // The main process stores it anew.
  return file
    ? stillPreparingNote(await passOn(file, readingId, wanted, chat.readDocument), name)
    : refusal(GONE_AT_SERVER);
}

async function store(file: File, readingId: string, wanted: () => boolean): Promise<string | null> {
  const answer = await passOn(file, readingId, wanted, bridge().chat.storeDocument);
  return answer.ok ? answer.value.fileId : null;
}

/** Hands the file to the main process, unless it has been removed by then. */
function passOn<Value>(
  file: File,
  readingId: string,
  wanted: () => boolean,
  take: (request: DocumentRequest) => Promise<Result<Value>>,
): Promise<Result<Value>> {
  return inTurn(async () => {
    const dataUrl = await readAsDataUrl(file);
    return wanted() ? take({ filename: file.name, readingId, dataUrl }) : refusal(NOT_READ);
  });
}

/** Null when the text can be asked for, otherwise why there will be none. */
async function untilPrepared(fileId: string, readingId: string, wanted: () => boolean): Promise<string | null> {
  const deadline = Date.now() + MESSAGE_FILES_WAIT_MAX_MS;
  let failingSince: number | null = null;
  while (wanted() && Date.now() < deadline) {
    const askedAt = Date.now();
    const waitMs = Math.min(deadline - askedAt, FILE_PREPARE_WAIT_MAX_MS);
    const answer = await bridge().chat.filePreparation({ fileId, readingId, waitMs }).catch(refusalOf);
    if (answer.ok) {
      if (answer.value.refusal !== undefined) return answer.value.refusal;
      if (answer.value.state !== 'preparing') return null;
      failingSince = null;
    } else {
      failingSince ??= askedAt;
      if (Date.now() - failingSince >= MESSAGE_FILES_FAILURES_TOLERATED_MS) return answer.reason;
    }
    if (Date.now() - askedAt < PREPARATION_POLL_MIN_MS) {
      await new Promise((resolve) => setTimeout(resolve, PREPARATION_BUSY_PAUSE_MS));
    }
  }
  return null;
}

/** A text document is read whole or not at all; of any other the model learns that it comes later. */
function stillPreparingNote(reading: DocumentReading, name: string): DocumentReading {
  if (!reading.ok || !reading.value.preparing) return reading;
  if (isImageableFile(name)) return refusal(DOCUMENT_READ_TOO_LONG);
  return success({ ...reading.value, markdown: FILE_STILL_PREPARING });
}

/** Has the server keep the file that a picture came from; null when it doesn't. */
export async function storeOriginal(file: File, readingId: string, wanted: () => boolean): Promise<string | null> {
  try {
    return await store(file, readingId, wanted);
  } catch {
    return null;
  }
}

/** Brings back a file that the server holds, once it answers. */
export async function fetchStored(
  { name, contentType, fileId }: { readonly name: string; readonly contentType: string; readonly fileId: string },
  wanted: () => boolean,
): Promise<Result<File>> {
  const deadline = Date.now() + MESSAGE_FILES_FAILURES_TOLERATED_MS;
  for (;;) {
    const content = await bridge()
      .files.content(fileId)
      .catch(() => refusal('unreachable'));
    if (content.ok) return success(new File([new Uint8Array(content.value)], name, { type: contentType }));
    if (content.reason === 'not_found') return refusal(GONE_AT_SERVER);
    if (!wanted() || Date.now() >= deadline) return refusal(SERVER_AWAY);
    await new Promise((resolve) => setTimeout(resolve, PREPARATION_BUSY_PAUSE_MS));
  }
}

/** Ends what the main process does for the file. */
export async function cancelReading(readingId: string): Promise<void> {
  // What can't be ended comes to nothing by itself.
  await bridge()
    .chat.cancelDocument(readingId)
    .catch(() => {});
}

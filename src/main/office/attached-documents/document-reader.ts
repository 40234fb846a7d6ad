import { DOCUMENT_RETRYABLE, documentFailureCodeSchema } from '../../../contract/documents.ts';
import {
  type FilePreparation,
  filePreparationPath,
  filePreparationSchema,
} from '../../../contract/file-preparation.ts';
import { asJsonObject } from '../../../contract/json-object.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import type {
  DocumentRequest,
  DocumentText,
  FilePreparationRequest,
  PreparedFile,
  StoredDocument,
} from '../../../shared/document-reading.ts';
import { limitRunning } from '../../../shared/limit-running.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { ServerSession } from '../../server/connection/server-session.ts';
import { unlessAborted } from '../../time/clock.ts';
import { acceptAttachment, NOT_READ } from './accepted-attachment.ts';
import { createAttachmentConverter, type UploadedFile } from './attachment-converter.ts';
import { createAttachmentStore } from './attachment-store.ts';
import { refusalMessage } from './document-refusals.ts';

const DOCUMENT_READS_AT_ONCE = 2;
/** On top of the time for which the server may hold its answer back. */
const PREPARATION_TIMEOUT_MS = 15_000;

const CANCELLED = 'Чтение отменено.';

/** Has the server keep the documents that a person attaches, and make text of them. */
interface DocumentReader {
  read(request: DocumentRequest): Promise<Result<DocumentText>>;
  /** Of a file that isn't the person's own: the server keeps nothing of it. */
  convert(file: UploadedFile, signal: AbortSignal): Promise<Result<DocumentText>>;
  /** Null when the server doesn't hold the file any more. */
  readStored(document: StoredDocument): Promise<Result<DocumentText | null>>;
  /** Keeps the file only: the server begins to prepare it. */
  store(request: DocumentRequest): Promise<Result<{ readonly fileId: string }>>;
  preparation(request: FilePreparationRequest): Promise<Result<PreparedFile>>;
  /** Ends what goes on under that id. */
  cancel(readingId: string): void;
}

/** One serves an account for as long as it is there. */
export function createDocumentReader({ postBytes, get }: Pick<ServerSession, 'postBytes' | 'get'>): DocumentReader {
  const attachments = createAttachmentStore({ postBytes });
  const { convert, convertUploaded, convertStored } = createAttachmentConverter({ postBytes, get, attachments });
  const running = new Map<string, AbortController>();
  const limited = limitRunning(DOCUMENT_READS_AT_ONCE);
  const inTurn = <Value>(signal: AbortSignal, work: () => Promise<Value>) =>
    limited(() => {
      signal.throwIfAborted();
      return work();
    });

  const cancellable = async <Value>(
    readingId: string,
    work: (signal: AbortSignal) => Promise<Result<Value>>,
  ): Promise<Result<Value>> => {
    if (running.has(readingId)) return refusal(NOT_READ);
    const stop = new AbortController();
    running.set(readingId, stop);
    try {
      return await unlessAborted(stop.signal, work(stop.signal));
    } catch (error) {
      if (stop.signal.aborted) return refusal(CANCELLED);
      throw error;
    } finally {
      running.delete(readingId);
    }
  };

  return {
    read: (request) =>
      cancellable(request.readingId, (signal) =>
        inTurn(signal, async () => {
          const file = await acceptAttachment(request);
          return file.ok ? convert(file.value, signal) : file;
        }),
      ),
    convert: (file, signal) => inTurn(signal, () => convertUploaded(file, signal)),
    readStored: ({ filename: name, readingId, fileId }) =>
      cancellable(readingId, (signal) =>
        inTurn(signal, async () => (await convertStored({ name, fileId }, signal)) ?? success(null)),
      ),
    store: (request) =>
      cancellable(request.readingId, async (signal) => {
        const file = await acceptAttachment(request);
        if (!file.ok) return file;
        const known = attachments.idOf(file.value);
        const stored =
          known === undefined ? await inTurn(signal, () => attachments.store(file.value, signal)) : success(known);
        return stored.ok ? success({ fileId: stored.value }) : stored;
      }),
    preparation: ({ fileId, readingId, waitMs }) =>
      cancellable(readingId, async (signal) =>
        readPreparation(await get(filePreparationPath(fileId, waitMs, true), waitMs + PREPARATION_TIMEOUT_MS, signal)),
      ),
    cancel: (readingId) => running.get(readingId)?.abort(),
  };
}

const NO_WORD = 'Сервер не ответил, готов ли файл.';
const TABLE_TOO_LARGE =
  'Файл слишком большой — Orvanta не сможет посчитать по нему. Разбейте выгрузку или уберите лишние колонки.';
const NOT_PREPARED = 'Orvanta не смог подготовить файл — посчитать по нему не получится.';

/** What the server says of its work on a stored file. */
function readPreparation(reply: BoxReply): Result<PreparedFile> {
  if (reply.outcome !== 'response') return refusal(NO_WORD);
  const { status, body } = reply;
  // It was deleted there: whoever goes on to read it stores it anew.
  if (status === 404 && asJsonObject(body).error === 'not_found') return success({ state: 'unprepared' });
  const preparation = filePreparationSchema.safeParse(body);
  if (status !== 200 || !preparation.success) return refusal(NO_WORD);
  const final = finalRefusal(preparation.data);
  return success(final === null ? preparation.data : { ...preparation.data, refusal: final });
}

/** Null where another try may help. */
function finalRefusal({ state, reason }: FilePreparation): string | null {
  if (state !== 'failed' || reason === undefined) return null;
  if (reason === 'convert_failed' || DOCUMENT_RETRYABLE.has(reason)) return null;
  if (reason === 'too_large') return TABLE_TOO_LARGE;
  const code = documentFailureCodeSchema.safeParse(reason);
  return code.success ? refusalMessage({ error: code.data }) : NOT_PREPARED;
}

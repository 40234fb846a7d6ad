import { filePreparationPath } from '../../../contract/file-preparation.ts';
import type {
  DocumentRequest,
  DocumentText,
  FilePreparationRequest,
  PreparedFile,
} from '../../../shared/document-reading.ts';
import { limitRunning } from '../../../shared/limit-running.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { ServerSession } from '../../server/connection/server-link.ts';
import { unlessAborted } from '../../time/unless-aborted.ts';
import { NOT_READ, openAttachedFile } from './attached-file.ts';
import { createAttachmentConverter } from './attachment-converter.ts';
import { createAttachmentStore } from './attachment-store.ts';
import { readPreparation } from './preparation-answer.ts';

const DOCUMENT_READS_AT_ONCE = 2;
/** On top of the time for which the server may hold its answer back. */
const PREPARATION_TIMEOUT_MS = 15_000;

const CANCELLED = 'Чтение отменено.';

/** Has the server keep the documents that a person attaches, and make text of them. */
export interface DocumentReader {
  read(request: DocumentRequest): Promise<Result<DocumentText>>;
  /** Keeps the file only: the server begins to prepare it. */
  store(request: DocumentRequest): Promise<Result<{ readonly fileId: string }>>;
  preparation(request: FilePreparationRequest): Promise<Result<PreparedFile>>;
  /** Ends what goes on under that id. */
  cancel(readingId: string): void;
}

/** One serves an account for as long as it is there. */
export function createDocumentReader({ postBytes, get }: Pick<ServerSession, 'postBytes' | 'get'>): DocumentReader {
  const attachments = createAttachmentStore({ postBytes });
  const convert = createAttachmentConverter({ postBytes, attachments });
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
          const file = await openAttachedFile(request);
          return file.ok ? convert(file.value, signal) : file;
        }),
      ),
    store: (request) =>
      cancellable(request.readingId, async (signal) => {
        const file = await openAttachedFile(request);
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

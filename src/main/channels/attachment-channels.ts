/*
 * Holds the rows for documents and voice recordings that go into a message. A payload its schema
 * refuses gets the row's `otherwise` and goes no further. Rows with `run` wait for the signed-in
 * account, while keeping and forgetting a recording act at once on the current one, if there is
 * any.
 */
import {
  documentRequestSchema,
  filePreparationRequestSchema,
  readingIdSchema,
  storedDocumentSchema,
} from '../../shared/document-reading.ts';
import { keptRecordingSchema } from '../../shared/kept-recording.ts';
import { recordingSchema } from '../../shared/recording.ts';
import { refusal, success } from '../../shared/result.ts';
import type { RequestRows } from './request-row.ts';

/** What the person brings into a message: documents and spoken words. */
export const attachmentRows = {
  chatConvertibleDocuments: { run: ({ chat }) => chat.convertibleDocuments() },
  chatReadDocument: {
    takes: documentRequestSchema,
    otherwise: refusal,
    // `otherwise` is the function itself here, so the schema's first message becomes the reason;
    // chatFilePreparation gives a finished refusal instead.
    run: ({ chat }, document) => chat.readDocument(document),
  },
  chatReadStoredDocument: {
    takes: storedDocumentSchema,
    otherwise: refusal,
    run: ({ chat }, document) => chat.readStoredDocument(document),
  },
  chatStoreDocument: {
    takes: documentRequestSchema,
    otherwise: refusal,
    run: ({ chat }, document) => chat.storeDocument(document),
  },
  chatFilePreparation: {
    takes: filePreparationRequestSchema,
    otherwise: refusal('Файл не найден на сервере.'),
    run: ({ chat }, request) => chat.filePreparation(request),
  },
  chatCancelDocument: {
    takes: readingIdSchema,
    otherwise: undefined,
    withoutAccount: undefined,
    // An unreadable id and a missing account both answer undefined, so neither reaches the page as
    // a refusal.
    run: ({ chat }, readingId) => chat.cancelDocument(readingId),
  },
  chatCanTranscribe: { run: ({ chat }) => chat.canTranscribe() },
  // They belong to whoever sits there now, also while that person signs out.
  chatKeepRecording: {
    takes: keptRecordingSchema,
    otherwise: false,
    // False also when nobody is there, so the page can tell that the piece was not kept.
    answer: ({ accounts }, piece) => accounts.current()?.keptRecordings.keep(piece) ?? false,
    onFault: false,
  },
  chatKeptRecordings: { run: async ({ keptRecordings }) => success(await keptRecordings.list()) },
  chatForgetRecording: {
    takes: keptRecordingSchema.shape.id,
    otherwise: undefined,
    async answer({ accounts }, id) {
      const account = accounts.current();
      // The words that take its place are on the disk first.
      account?.unsentTexts.flush();
      // If the flush throws, this isn't reached and the recording stays.
      await account?.keptRecordings.forget(id);
    },
    onFault: undefined,
  },
  chatTranscribe: {
    takes: recordingSchema,
    otherwise: refusal('Запись не удалось прочитать.'),
    run: ({ chat }, recording) => chat.transcribe(recording),
  },
} satisfies Partial<RequestRows>;

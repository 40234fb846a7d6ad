import { documentRequestSchema, filePreparationRequestSchema, readingIdSchema } from '../../shared/document-reading.ts';
import { recordingSchema } from '../../shared/recording.ts';
import { refusal } from '../../shared/result.ts';
import { existingFolders } from '../files/existing-folders.ts';
import type { RequestRows } from './request-row.ts';

/** What the person brings into a chat: documents and spoken words, folders of their own; and what they save of it. */
export const attachmentRows = {
  chatConvertibleDocuments: { run: ({ chat }) => chat.convertibleDocuments() },
  chatReadDocument: {
    takes: documentRequestSchema,
    otherwise: refusal,
    run: ({ chat }, document) => chat.readDocument(document),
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
    run: ({ chat }, readingId) => chat.cancelDocument(readingId),
  },
  chatCanTranscribe: { run: ({ chat }) => chat.canTranscribe() },
  chatTranscribe: {
    takes: recordingSchema,
    otherwise: refusal('Запись не удалось прочитать.'),
    run: ({ chat }, recording) => chat.transcribe(recording),
  },

  chatPickFolder: { answer: ({ saving }) => saving.pickFolder() },
  chatExistingFolders: { answer: (_, paths) => existingFolders(paths) },
  chatRevealPath: { answer: ({ saving }, path) => saving.revealPath(typeof path === 'string' ? path : '') },
  chatSaveMarkdown: { answer: ({ saving }, request) => saving.saveThreadMarkdown(request) },
  chatSaveImage: { answer: ({ saving }, request) => saving.saveChatImage(request) },
} satisfies Partial<RequestRows>;

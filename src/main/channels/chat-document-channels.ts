/*
 * Checks what the page sends about documents, then passes it to the account's chat service.
 * Reading, storing and preparing share one path: the payload is turned into a Result, a refusal
 * goes back as it is without touching the account, and only the checked value goes on.
 */
import type { App } from '../app.ts';
import { accountOperations } from './account-operation.ts';
import { filePreparationRequest, isReadingId, readDocumentRequest } from './document-requests.ts';
import type { RequestHandlers } from './register-channels.ts';

/** What the person attaches to a message, and what they say into the microphone. */
export function chatDocumentHandlers(app: Pick<App, 'accounts'>) {
  const account = accountOperations(app);
  return {
    chatConvertibleDocuments: account('chat', 'convertibleDocuments'),
    async chatReadDocument(payload) {
      const request = readDocumentRequest(payload);
      return request.ok ? account('chat', 'readDocument')(request.value) : request;
    },
    async chatStoreDocument(payload) {
      const request = readDocumentRequest(payload);
      return request.ok ? account('chat', 'storeDocument')(request.value) : request;
    },
    async chatFilePreparation(payload) {
      const request = filePreparationRequest(payload);
      return request.ok ? account('chat', 'filePreparation')(request.value) : request;
    },
    async chatCancelDocument(readingId) {
      // An id that fails the check is ignored. The page gets no value in either case, so it can't
      // tell the two apart.
      if (isReadingId(readingId)) await account('chat', 'cancelDocument')(readingId);
    },
    chatCanTranscribe: account('chat', 'canTranscribe'),
    chatTranscribe: account('chat', 'transcribe'),
  } satisfies Partial<RequestHandlers>;
}

/*
 * Uploads attached files and remembers the id that the server gave each, in memory and for the
 * life of this store. The converter stores a file before it asks for its text, and calls forget
 * when the server answers that the id is gone, which makes the next store upload again.
 */
import { DOCUMENT_UPLOAD_CONTENT_TYPE } from '../../../contract/documents.ts';
import { FILE_STORE_TIMEOUT_MS } from '../../../contract/file-limits.ts';
import { encodeFileName, FILE_NAME_HEADER } from '../../../contract/file-names.ts';
import { FILE_UPLOAD_PATH, fileStoredSchema } from '../../../contract/files.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { ServerSession } from '../../server/connection/server-session.ts';
import { sessionAnswer } from '../../server/session-answer.ts';
import type { AcceptedAttachment } from './accepted-attachment.ts';

export const NOT_STORED = 'Файл не удалось сохранить на сервере.';
export const STORE_UNREACHABLE = 'Сервер недоступен — файл не сохранён. Попробуйте ещё раз.';

/** The attached files that lie in the person's library on the server: each goes there once. */
export interface AttachmentStore {
  /** The file's id there, if it is known. */
  idOf(file: AcceptedAttachment): string | undefined;
  /**
   * Gives the file's id. A refusal leaves nothing remembered, so a later call tries the upload
   * again.
   */
  store(file: AcceptedAttachment, signal: AbortSignal): Promise<Result<string>>;
  /** The server doesn't hold this one any more. */
  forget(fileId: string): void;
}

export function createAttachmentStore({ postBytes }: Pick<ServerSession, 'postBytes'>): AttachmentStore {
  // From the attachment's key to the server's id. The key contains the name, so the same content
  // under two names is uploaded twice and has two entries.
  const ids = new Map<string, string>();
  return {
    idOf: ({ key }) => ids.get(key),
    forget(fileId) {
      // The map is keyed the other way round, hence the search by value. Deleting entries while
      // iterating over a Map is allowed.
      for (const [key, known] of ids) if (known === fileId) ids.delete(key);
    },
    async store({ key, name, bytes }, signal) {
      const known = ids.get(key);
      if (known !== undefined) return success(known);
      const headers = { 'content-type': DOCUMENT_UPLOAD_CONTENT_TYPE, [FILE_NAME_HEADER]: encodeFileName(name) };
      const reply = await postBytes(FILE_UPLOAD_PATH, bytes, headers, FILE_STORE_TIMEOUT_MS, signal);
      const answer = sessionAnswer(reply, STORE_UNREACHABLE);
      if (!answer.ok) return answer;
      const stored = fileStoredSchema.safeParse(answer.value.body);
      // Both are required: a 201 whose body has no readable id would leave nothing to convert by.
      if (answer.value.status !== 201 || !stored.success) return refusal(NOT_STORED);
      ids.set(key, stored.data.fileId);
      return success(stored.data.fileId);
    },
  };
}

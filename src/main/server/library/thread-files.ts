import { fileThreadLinkPath, LIBRARY_LIST_LIMIT } from '../../../contract/files.ts';
import { askBox, type BoxAccess } from '../box-fetch.ts';
import { boxFiles } from './box-files.ts';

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
      const answer = await askBox(access, { method: 'POST', path: fileThreadLinkPath(fileId, threadId) });
      if (answer.outcome !== 'response') throw new Error(`File link was not stored (${answer.outcome})`);
      if (answer.status >= 300) throw new Error(`File link was not stored (${answer.status})`);
    },
    async unlinkFileFromThread(fileId, threadId) {
      const removed = await files.unlink(fileId, threadId);
      if (!removed.ok && removed.reason !== 'not_found') {
        throw new Error(`File link was not removed (${removed.reason})`);
      }
    },
    async listThreadFiles(threadId) {
      const listed = await files.list({ view: 'files', threadId });
      return listed.ok && listed.value.length < LIBRARY_LIST_LIMIT ? listed.value.map(({ fileId }) => fileId) : null;
    },
  };
}

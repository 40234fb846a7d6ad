/*
 * Sends edits of chats to the server and hands back its reply as it came, so telling a success
 * from a refusal is left to the caller.
 */
import type { ThreadPatch } from '../../../contract/threads.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import { askBox, type BoxAccess, type BoxRequest } from '../box-fetch.ts';
import { itemPath, THREADS_PATH } from '../item-path.ts';

/** Changes the server's chats and their groups. No operation fails. */
export interface ThreadWriter {
  send(request: BoxRequest): Promise<BoxReply>;
  patch(threadId: string, patch: ThreadPatch): Promise<BoxReply>;
  patchMany(threadIds: readonly string[], patch: ThreadPatch): Promise<BoxReply>;
}

/** What the server says of a chat that it doesn't hold. */
const NO_SUCH_THREAD: BoxReply = { outcome: 'response', status: 404, body: { error: 'not_found' } };

export function boxThreadWriter(access: BoxAccess): ThreadWriter {
  const send = (request: BoxRequest) => askBox(access, request);
  return {
    send,
    async patch(threadId, patch) {
      const path = itemPath(THREADS_PATH, threadId);
      // An id that gives no path is answered here as an unknown chat, without a request.
      return path === null ? NO_SUCH_THREAD : send({ method: 'PATCH', path, json: patch });
    },
    // The ids and the patch's fields share one object; the patch comes last, so a field named
    // `ids` in it would replace the list.
    patchMany: (threadIds, patch) => send({ method: 'PATCH', path: THREADS_PATH, json: { ids: threadIds, ...patch } }),
  };
}

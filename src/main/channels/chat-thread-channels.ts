/*
 * Maps the channels for threads, their groups and the transcript search to the account's threads
 * service, one operation each. Nothing is reshaped on the way. CHAT_REQUESTS has no rows for these
 * channels, so checkedHandlers hands their payloads on unparsed and the service has to check them.
 */
import type { App } from '../app.ts';
import { accountOperations } from './account-operation.ts';
import type { RequestHandlers } from './register-channels.ts';

/** The chats that the server knows, of all devices, and their groups. */
export function chatThreadHandlers(app: Pick<App, 'accounts'>) {
  const account = accountOperations(app);
  return {
    chatListThreads: account('threads', 'listThreads'),
    chatProbeThread: account('threads', 'probeThread'),
    chatPatchThread: account('threads', 'patchThread'),
    chatPatchThreads: account('threads', 'patchThreads'),
    chatThreadGroups: account('threads', 'groups'),
    chatCreateThreadGroup: account('threads', 'createGroup'),
    chatUpdateThreadGroup: account('threads', 'updateGroup'),
    chatReorderThreadGroups: account('threads', 'reorderGroups'),
    chatDeleteThreadGroup: account('threads', 'deleteGroup'),
    chatSearchTranscripts: account('threads', 'searchTranscripts'),
  } satisfies Partial<RequestHandlers>;
}

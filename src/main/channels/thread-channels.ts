import type { RequestRows } from './request-row.ts';

/** The chats that the server knows, of all devices, and their groups. The list checks by itself what it is asked. */
export const threadRows = {
  chatListThreads: { run: ({ threads }, query) => threads.listThreads(query) },
  chatProbeThread: { run: ({ threads }, id) => threads.probeThread(id) },
  chatPatchThread: { run: ({ threads }, edit) => threads.patchThread(edit) },
  chatPatchThreads: { run: ({ threads }, edits) => threads.patchThreads(edits) },
  chatThreadGroups: { run: ({ threads }) => threads.groups() },
  chatCreateThreadGroup: { run: ({ threads }, group) => threads.createGroup(group) },
  chatUpdateThreadGroup: { run: ({ threads }, edit) => threads.updateGroup(edit) },
  chatReorderThreadGroups: { run: ({ threads }, order) => threads.reorderGroups(order) },
  chatDeleteThreadGroup: { run: ({ threads }, id) => threads.deleteGroup(id) },
  chatSearchTranscripts: { run: ({ threads }, query) => threads.searchTranscripts(query) },
} satisfies Partial<RequestRows>;

/*
 * Sets the unread mark in the live state first and then sends the edit, so the list needn't wait
 * for the answer.
 */
import type { QueryClient } from '@tanstack/react-query';
import { threadOf } from '../../live/live-state.ts';
import type { LiveStore } from '../../live/live-store.ts';
import { patchThreads } from '../edits/patch-threads.ts';

/** Marks a chat as read or not. */
export async function markUnread(
  cache: QueryClient,
  live: LiveStore,
  threadID: string,
  unread: boolean,
): Promise<void> {
  const isUnread = () => threadOf(live.state.live, threadID).localUnread;
  const before = isUnread();
  live.dispatch({ type: 'mark-unread', threadID, unread });
  const title = unread ? 'Не удалось отметить чат непрочитанным' : 'Не удалось отметить чат прочитанным';
  const edit = { ids: [threadID], patch: { read: !unread }, overlay: { unread }, failure: { title } };
  const state = (await patchThreads(cache, edit)).get(threadID);
  const failed = state === 'refused' || state === 'failed';
  // Undone only while the flag still holds what this call wrote: after false → true, a chat that
  // has meanwhile become read again stays read.
  if (failed && isUnread() === unread) live.dispatch({ type: 'mark-unread', threadID, unread: before });
}

import type { QueryClient } from '@tanstack/react-query';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { LiveStore } from '../../live/live-store.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { forgetDeletedHere } from '../queries/deleted-here.ts';
import { hideThread } from '../queries/list-changes.ts';
import { refreshServerThreads } from '../queries/list-refresh.ts';
import { forgetPresetChat } from '../queries/preset-chats.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';

/** So long the server may go on listing a chat that is gone. */
const DELETED_HERE_MEMORY_MS = 60_000;

type DeletedRow = Pick<SidebarRow, 'id' | 'local'>;

/** The chat leaves all lists at once, and comes back when it can't be deleted. */
export async function deleteThread(cache: QueryClient, live: LiveStore, row: DeletedRow): Promise<ChatResult<null>> {
  const deleted = await finishDelete(cache, live, row, hideThread(cache, row.id));
  refreshServerThreads(cache);
  return deleted;
}

/** Deletes a chat that is hidden already. The lists are to be read anew then. */
export async function finishDelete(
  cache: QueryClient,
  live: LiveStore,
  { id, local }: DeletedRow,
  restore: () => void,
): Promise<ChatResult<null>> {
  const deleted = await bridge()
    .chat.deleteSession({ sessionID: id, directory: local?.directory ?? '' })
    .catch(refusalOf);
  if (deleted.ok) {
    live.dispatch({ type: 'forget', threadID: id });
    forgetPresetChat(id);
    setTimeout(() => forgetDeletedHere(cache, id), DELETED_HERE_MEMORY_MS);
  } else {
    restore();
  }
  return deleted;
}

/*
 * Deletes a batch of chats and reports the outcome in one notice. All rows are hidden first; then
 * `finishDelete` takes them in turn, with the `restore` of each at hand, and the ids that fail are
 * gathered. At the end the list is refreshed once, and `reselect` decides how the failure is
 * worded.
 */
import type { QueryClient } from '@tanstack/react-query';
import { pluralRu } from '../../../shared/plural-ru.ts';
import { toast } from '../../kit/toast-store.ts';
import type { LiveStore } from '../../live/live-store.ts';
import { chats } from '../edits/archive-threads.ts';
import { finishDelete } from '../edits/delete-thread.ts';
import { hideThread } from '../queries/list-changes.ts';
import { refreshServerThreads } from '../queries/list-refresh.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';

/**
 * Deletes chats one after another; all of them leave the lists at once. `reselect` gets those that couldn't be deleted, and
 * tells whether the person sees them chosen again.
 */
export async function deleteThreads(
  cache: QueryClient,
  live: LiveStore,
  rows: readonly SidebarRow[],
  reselect: (left: readonly string[]) => boolean,
): Promise<void> {
  // Hides the whole batch before the first `await`, so no row waits for those ahead of it.
  const hidden = rows.map((row) => ({ row, restore: hideThread(cache, row.id) }));
  const left: string[] = [];
  let firstReason = '';
  for (const { row, restore } of hidden) {
    const deleted = await finishDelete(cache, live, row, restore);
    if (deleted.ok) continue;
    // One notice has room for one reason, so the first failure gives it.
    if (left.length === 0) firstReason = deleted.reason;
    left.push(row.id);
  }
  refreshServerThreads(cache);
  if (left.length === 0) {
    toast({ title: rows.length === 1 ? 'Чат удалён' : `Удалено: ${chats(rows.length)}` });
  } else {
    // The noun follows the total, not the failures: «1 из 5 чатов», «2 из 21 чата».
    const of = `${rows.length} ${pluralRu(rows.length, ['чата', 'чатов', 'чатов'])}`;
    toast({
      variant: 'destructive',
      title: rows.length === 1 ? 'Не удалось удалить чат' : `Не удалось удалить ${left.length} из ${of}`,
      description: deleteFailure(firstReason, reselect(left)),
    });
  }
}

function deleteFailure(reason: string, reselected: boolean): string {
  if (reason === 'unreachable') {
    return reselected ? 'Нет связи с сервером — оставшиеся чаты остались выбранными' : 'Нет связи с сервером';
  }
  return reselected ? 'Оставшиеся чаты остались выбранными — попробуйте ещё раз' : 'Попробуйте ещё раз';
}

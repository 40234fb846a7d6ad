/*
 * Asks before archiving many chats at once. A caller hands the hook's `open` a search, the dialog
 * runs it once drawn, and its title and body follow the one state `found`: undefined while
 * counting, null when the search failed, otherwise the ids. Confirming passes the ids to
 * `archiveThreads`. Confirming and cancelling both drop the search, which takes the dialog off the
 * screen.
 */
import { useQueryClient } from '@tanstack/react-query';
import { type ReactNode, useEffect, useState } from 'react';
import { THREAD_LIST_LIMIT_MAX } from '../../../contract/thread-limits.ts';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { archiveThreads, chats } from '../edits/archive-threads.ts';
import { fetchSectionPage, type ThreadListRequest } from '../queries/server-threads.ts';

type Ids = readonly string[];
/** Finds the chats to archive; null when the server can't tell. */
type FindChats = () => Promise<Ids | null>;

/** The chats of one of the server's lists that have rested since before a moment, in milliseconds since the epoch. */
export async function olderOnServer(list: ThreadListRequest, before: number): Promise<Ids | null> {
  const request = { ...list, limit: THREAD_LIST_LIMIT_MAX };
  const found: string[] = [];
  let cursor: string | null = null;
  try {
    // A null cursor asks for the first page and also marks the end, so it is tested only after a
    // fetch.
    do {
      const { items, next_cursor } = await fetchSectionPage(request, cursor);
      for (const { id, parent_thread_id: parent, created_ms, last_turn_at, updated_ms } of items) {
        const activeAt = last_turn_at ?? updated_ms;
        const at = list.sort === 'created' ? (created_ms ?? activeAt) : activeAt;
        // A chat active exactly at `before` stays, and so does one that has a parent.
        if (parent === null && at < before) found.push(id);
      }
      cursor = next_cursor;
    } while (cursor !== null);
  } catch {
    // Ids from earlier pages are dropped too, so that a partial count can't pass for the whole.
    return null;
  }
  return found;
}

interface ArchiveManyDialogProps {
  readonly load: FindChats;
  readonly onClose: () => void;
}

/** Open for as long as it is drawn. */
function ArchiveManyDialog({ load, onClose }: ArchiveManyDialogProps) {
  const cache = useQueryClient();
  const [found, setFound] = useState<Ids | null>();
  useEffect(() => {
    let isOpen = true;
    // An answer that comes after closing, or for an earlier search, is ignored.
    void load().then((ids) => isOpen && setFound(ids));
    return () => {
      isOpen = false;
    };
  }, [load]);

  const archive = () => {
    if (found) archiveThreads(cache, found);
    onClose();
  };
  return (
    <ConfirmDialog
      title={found?.length ? `Архивировать ${chats(found.length)}?` : 'Архивировать старые чаты?'}
      body={bodyOf(found)}
      confirmLabel="Архивировать"
      cancelLabel="Отмена"
      busy={found === undefined}
      onConfirm={archive}
      onCancel={onClose}
    />
  );
}

function bodyOf(found: Ids | null | undefined): string {
  if (found === undefined) return 'Считаем старые чаты на сервере…';
  if (found === null) return 'Не удалось получить список с сервера. Попробуйте позже.';
  if (found.length === 0) return 'Старых чатов на сервере нет.';
  return 'Чаты уйдут из панели. Найти и вернуть их можно на экране «Все чаты».';
}

/** `dialog` is to be drawn; `open` shows it. */
export function useArchiveManyDialog(): { readonly dialog: ReactNode; open(load: FindChats): void } {
  const [load, setLoad] = useState<FindChats | null>(null);
  return {
    dialog: load && <ArchiveManyDialog load={load} onClose={() => setLoad(null)} />,
    // React calls a function given to a state setter, so the search is wrapped to be stored and
    // not run.
    open: (find) => setLoad(() => find),
  };
}

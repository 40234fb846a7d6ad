/*
 * The toolbar over the list in which many chats can be chosen: it changes the selection through
 * `choosing` and starts the edits on `chosen`. Archiving, restoring and moving run through
 * `change`, which drops the selection once the edit has been started. Deleting is handed to the
 * parent, which decides itself when to leave. While the list lags behind the search, the edits and
 * the choice of all are blocked, since the rows on screen aren't yet those asked for.
 */
import { useQueryClient } from '@tanstack/react-query';
import Archive from 'lucide-react/icons/archive';
import ArchiveRestore from 'lucide-react/icons/archive-restore';
import Trash from 'lucide-react/icons/trash-2';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import { Button } from '../../kit/button.tsx';
import { archiveThreads, moveThreadsToGroup, restoreThreads } from '../edits/archive-threads.ts';
import { useThreadGroups } from '../queries/chat-groups.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { type Choosing, NO_SELECTION, selectAll } from './chat-selection.ts';
import { MoveMenu } from './move-menu.tsx';

interface SelectionBarProps {
  readonly choosing: Choosing;
  /** All that are shown. */
  readonly rows: readonly SidebarRow[];
  readonly chosen: readonly SidebarRow[];
  readonly isChoosing: boolean;
  /** The list has further pages. */
  readonly hasMore: boolean;
  /** The list isn't yet the one that the person has asked for. */
  readonly isLagging: boolean;
  readonly onDelete: (rows: readonly SidebarRow[]) => void;
  /** Nothing is chosen any more. */
  readonly onLeave: () => void;
}

/** What can be done to many chats at once. */
export function SelectionBar({ choosing, rows, chosen, isChoosing, hasMore, isLagging, ...on }: SelectionBarProps) {
  const cache = useQueryClient();
  const { groups } = useThreadGroups();
  // A chat that the server doesn't know has no `server` part and counts as not archived.
  const isArchived = ({ server }: SidebarRow) => server !== null && server.archived_at !== null;
  // A mixed choice is split: of three chats with one in the archive, two can be archived and one
  // restored. Both buttons work then, each on its own part.
  const toArchive = idsOf(chosen.filter((row) => !isArchived(row)));
  const toRestore = idsOf(chosen.filter(isArchived));
  const isIdle = isLagging || chosen.length === 0;
  // With further pages, "all" would promise too much, so the label gives the number of loaded
  // rows; without them the visible text is enough.
  const allLabel = hasMore ? `Выбрать загруженные: ${rows.length}` : undefined;

  // Wraps an edit as a click handler. `run` doesn't wait for the server, so the selection goes at
  // once.
  const change = (run: () => void) => () => {
    run();
    on.onLeave();
  };
  // The ids are copied out here, before the target is known; the function given back moves just
  // these and then leaves.
  const beginMove = () => {
    const ids = idsOf(chosen);
    return (group: ThreadGroupView | null) => change(() => moveThreadsToGroup(cache, ids, group))();
  };

  return (
    <div
      role="toolbar"
      aria-label="Выбранные чаты"
      className="-mx-2.5 flex w-[calc(100%+1.25rem)] flex-wrap items-center gap-x-1"
    >
      <p role="status" className="mr-1 px-2.5 text-small text-muted-foreground tabular-nums">
        Выбрано: {chosen.length}
      </p>
      <Button
        size="small"
        off={isLagging || chosen.length === rows.length}
        title={allLabel}
        aria-label={allLabel}
        onClick={() => choosing.set({ selecting: true, selection: selectAll(idsOf(rows)) })}
      >
        {hasMore ? 'Выбрать загруженные' : 'Выбрать все'}
      </Button>
      <Button size="small" off={chosen.length === 0} onClick={() => choosing.set({ selection: NO_SELECTION })}>
        Снять выбор
      </Button>
      <Button
        size="small"
        className="ml-auto"
        onClick={() => (isChoosing ? on.onLeave() : choosing.set({ selecting: true }))}
      >
        {isChoosing ? 'Готово' : 'Выбрать'}
      </Button>
      <div className="flex w-full flex-wrap gap-x-1">
        <Button
          size="small"
          disabled={isLagging || toArchive.length === 0}
          onClick={change(() => archiveThreads(cache, toArchive))}
        >
          <Archive aria-hidden="true" size={14} />
          Архивировать
        </Button>
        <Button
          size="small"
          disabled={isLagging || toRestore.length === 0}
          onClick={change(() => restoreThreads(cache, toRestore))}
        >
          <ArchiveRestore aria-hidden="true" size={14} />
          Вернуть
        </Button>
        <MoveMenu
          disabled={isIdle}
          groups={groups}
          grouped={chosen.some(({ server }) => server !== null && server.group_id !== null)}
          onMove={beginMove}
        />
        <Button size="small" disabled={isIdle} onClick={() => on.onDelete(chosen)} className="text-destructive">
          <Trash aria-hidden="true" size={14} />
          Удалить…
        </Button>
      </div>
    </div>
  );
}

/**
 * Called while rendering, when the module has been evaluated, so it may stand below its use.
 */
const idsOf = (rows: readonly SidebarRow[]) => rows.map(({ id }) => id);

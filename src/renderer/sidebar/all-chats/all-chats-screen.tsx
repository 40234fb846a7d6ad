/*
 * Shows the searchable, filtered and ordered list of chats, and lets many be chosen and deleted or
 * otherwise changed together. `useListedChats` turns filter, order and search into rows; which of
 * them are chosen lives in a `Choosing` store made once per mounted screen and shared by the rows,
 * the selection bar and the deletion. `useRowPresses` turns presses into changes of that store or
 * into opening a chat. `useDeletion` asks first, clears the selection, hands the rows to
 * `deleteThreads`, and may get back those that failed to choose them again.
 */
import { useQueryClient } from '@tanstack/react-query';
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { THREAD_LIST_QUERY_MAX } from '../../../contract/thread-limits.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { CoverScreen } from '../../cover/cover-screen.tsx';
import { ChoiceGroup } from '../../kit/choice-group.tsx';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { SearchField } from '../../kit/search-field.tsx';
import { useLiveStore } from '../../live/live-provider.tsx';
import { useSelected } from '../../state/observable.ts';
import { chats } from '../edits/archive-threads.ts';
import { MoreButton } from '../list/more-button.tsx';
import { useThreadGroups } from '../queries/chat-groups.ts';
import { OFFLINE_NOTICE } from '../queries/list-connection.ts';
import { useOwnDevice } from '../queries/local-sessions.ts';
import { DEFAULT_ORDER } from '../rows/merge-thread-rows.ts';
import { type OpenTarget, openTargetOf, type SidebarRow } from '../rows/sidebar-row.ts';
import { AllChatsRow } from './all-chats-row.tsx';
import { type Choosing, createChoosing, NO_SELECTION, selectRange, toggleOne } from './chat-selection.ts';
import { deleteThreads } from './delete-threads.ts';
import { emptyNote, FILTERS, type Filter, NONE_UNLISTED, useListedChats } from './listed-chats.ts';
import { OrderMenu } from './order-menu.tsx';
import { SelectionBar } from './selection-bar.tsx';

interface AllChatsScreenProps {
  /** Null while no chat is open that others could know. */
  readonly activeId: string | null;
  /** The chats of this device. */
  readonly local: readonly LocalSession[];
  readonly onOpen: (target: OpenTarget) => void;
  readonly onClose: () => void;
  /** The open chat is being deleted. */
  readonly onActiveDeleted: () => void;
}

/** Every chat of the person, to be found, put in order and changed many at once. */
export function AllChatsScreen({ activeId, local, onOpen, onClose, onActiveDeleted }: AllChatsScreenProps) {
  const [filter, setFilter] = useState<Filter>('active');
  // It also decides which time a row tells: sorted by `created`, the creation time if there is
  // one, otherwise the time of last activity.
  const [order, setOrder] = useState(DEFAULT_ORDER);
  const [search, setSearch] = useState('');
  // Those that the server hasn't listed are in no archive.
  const unlisted = filter === 'archived' ? NONE_UNLISTED : undefined;
  const listed = useListedChats({ filter, order, search, local, unlisted });
  const { rows, list, connection, typed, settled, isLagging } = listed;
  const { groups } = useThreadGroups();
  const ownDevice = useOwnDevice();

  const field = useRef<HTMLInputElement>(null);
  const focusSearch = () => field.current?.focus();
  // The function is passed, not called, so the store is created on the first render and stays the
  // same one afterwards.
  const [choosing] = useState(createChoosing);
  const { selecting, selection } = useSelected(choosing, (state) => state);
  // Keeps only chosen chats that are shown, in the order of the list; `selection.ids` may also
  // hold ids that have no row now.
  const chosen = rows.filter(({ id }) => selection.ids.has(id));
  // One chosen row is enough to count as choosing, even when `selecting` is off.
  const isChoosing = selecting || chosen.length > 0;
  const rowPresses = useRowPresses({ choosing, rows, isChoosing, onOpen });
  const stopChoosing = () => choosing.set({ selecting: false, selection: NO_SELECTION });
  const leaveChoosing = () => {
    stopChoosing();
    // The timeout puts the focus off until the current press has been dealt with, so that handling
    // it doesn't take the focus away again.
    setTimeout(focusSearch);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: another list begins with nothing chosen
  useEffect(() => choosing.set({ selection: NO_SELECTION }), [choosing, filter, settled]);

  const { deleting, setDeleting, remove, coveredId } = useDeletion({
    activeId,
    choosing,
    focusSearch,
    onActiveDeleted,
  });
  const offline = connection !== 'online';
  // Keeps the note about an empty list back while rows may still come; the loading text takes its
  // place.
  const isWaiting = list.isPending || isLagging;
  const note = rows.length === 0 && !isWaiting ? emptyNote({ filter, typed, offline }) : null;

  return (
    <CoverScreen
      title="Все чаты"
      activeId={coveredId}
      onClose={onClose}
      onEscape={() => {
        // Looks at the store's ids, not at `chosen`, so a selection without a shown row is left
        // too. Returning true tells the cover that this Escape was used; with nothing to leave it
        // returns false and the screen may close.
        const isLeft = selecting || selection.ids.size > 0;
        if (isLeft) stopChoosing();
        return isLeft;
      }}
      notice={
        <p role="status" className="text-attention">
          {connection !== 'online' && OFFLINE_NOTICE[connection]}
        </p>
      }
      head={
        <>
          <SearchField
            ref={field}
            label="Поиск по чатам"
            placeholder="Поиск по названию"
            maxLength={THREAD_LIST_QUERY_MAX}
            value={search}
            onChange={setSearch}
            autoFocus
          />
          <ChoiceGroup label="Показывать" choices={FILTERS} value={filter} onChange={setFilter} />
          <OrderMenu order={order} onChange={setOrder} />
          <SelectionBar
            {...{ choosing, rows, chosen, isChoosing, isLagging }}
            hasMore={list.hasNextPage}
            onDelete={setDeleting}
            onLeave={leaveChoosing}
          />
        </>
      }
    >
      {rows.length === 0 && isWaiting && (
        <p className="animate-late text-muted-foreground [animation-delay:1s]">
          {typed === '' ? 'Загружаю чаты…' : 'Ищу…'}
        </p>
      )}
      {note !== null && <p className="wrap-anywhere text-muted-foreground">{note}</p>}
      <ul
        aria-label="Список чатов"
        aria-busy={isLagging}
        className={mergeClasses('-mx-2.5 transition-opacity', list.isPlaceholderData && 'opacity-50 delay-300')}
      >
        {rows.map((row) => (
          <AllChatsRow
            key={row.id}
            row={row}
            active={row.id === activeId}
            selecting={isChoosing}
            choosing={choosing}
            ownDevice={ownDevice}
            at={(order.sort === 'created' && row.createdAt) || row.activityAt}
            group={groups.find(({ id }) => id === row.server?.group_id)?.name ?? null}
            {...rowPresses}
          />
        ))}
      </ul>
      {list.hasNextPage && <MoreButton list={list} className="mt-2 -ml-2.5" />}
      {deleting && (
        <ConfirmDialog
          title={`Удалить ${chats(deleting.length)}?`}
          body="Это нельзя отменить."
          confirmLabel="Удалить"
          cancelLabel="Отмена"
          destructive
          busy={false}
          onConfirm={() => remove(deleting)}
          onCancel={() => setDeleting(null)}
          returnFocus={focusSearch}
        />
      )}
    </CoverScreen>
  );
}

/**
 * What is needed at the time of a press; all but `choosing` may differ from one render to the
 * next.
 */
interface RowPressDeps extends Pick<AllChatsScreenProps, 'onOpen'> {
  readonly choosing: Choosing;
  readonly rows: readonly SidebarRow[];
  readonly isChoosing: boolean;
}

/** They stay the same, so that a change redraws the rows that it touches and no others. */
function useRowPresses({ choosing, ...deps }: RowPressDeps) {
  // The callbacks read through this ref, so rows, mode and `onOpen` needn't be among their
  // dependencies.
  const latest = useRef(deps);
  // It has no dependency list and so runs after each commit, before the browser paints: a press
  // meets the values of the list that is on the screen.
  useLayoutEffect(() => {
    latest.current = deps;
  });
  const onToggle = useCallback(
    ({ id }: SidebarRow, shift: boolean) => {
      // Read from the store at the time of the press, so two quick presses build on one another.
      const { selection } = choosing.state;
      // A range follows the order shown now. With rows a, b, c, d and b switched last, Shift on d
      // adds b, c and d; after a new sorting the same press may cover others.
      const order = latest.current.rows.map((row) => row.id);
      choosing.set({
        selecting: true,
        selection: shift ? selectRange(selection, order, id) : toggleOne(selection, id),
      });
    },
    [choosing],
  );
  const onPick = useCallback(
    (row: SidebarRow, shift: boolean) => {
      const { isChoosing, onOpen } = latest.current;
      // While choosing, a press on the title does the same as one on the checkbox, Shift included;
      // otherwise Shift has no effect here.
      if (isChoosing) onToggle(row, shift);
      else onOpen(openTargetOf(row));
    },
    [onToggle],
  );
  return { onToggle, onPick };
}

interface DeletionDeps extends Pick<AllChatsScreenProps, 'activeId' | 'onActiveDeleted'> {
  readonly choosing: Choosing;
  readonly focusSearch: () => void;
}

/** Asks before chats are deleted, and has those chosen again that couldn't be. */
function useDeletion({ activeId, choosing, focusSearch, onActiveDeleted }: DeletionDeps) {
  const cache = useQueryClient();
  const live = useLiveStore();
  // Null means that no question is being asked; the rows kept here are those chosen when it was
  // raised, and the same ones are passed to `remove`.
  const [deleting, setDeleting] = useState<readonly SidebarRow[] | null>(null);
  // Remembers the id of the open chat after its deletion, when `activeId` may already be null.
  const [deletedActive, setDeletedActive] = useState<string | null>(null);
  // A deletion goes on after the screen has closed, and its late answer must not choose chats or
  // move the focus then.
  const isShown = useRef(false);
  useEffect(() => {
    // Set in the effect rather than as the initial value, so that it is true again if React runs
    // the cleanup and then the effect once more.
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  // Called by `deleteThreads` at its end with the ids that are left; the result picks the wording
  // of the notice.
  const reselect = (left: readonly string[]) => {
    const { selecting, selection } = choosing.state;
    // Gives way to anything the person has begun to choose in the meantime. `NO_SELECTION` is
    // compared by identity, so a set emptied by toggling doesn't pass for it.
    if (!isShown.current || selecting || selection !== NO_SELECTION) return false;
    // Without an anchor the next press with Shift switches a single chat and makes it the anchor.
    choosing.set({ selecting: true, selection: { ids: new Set(left), anchor: null } });
    setTimeout(focusSearch);
    return true;
  };
  return {
    deleting,
    setDeleting,
    remove(rows: readonly SidebarRow[]) {
      setDeleting(null);
      // Has to come before `deleteThreads`: `reselect` acts only if it finds the store in just
      // this state.
      choosing.set({ selecting: false, selection: NO_SELECTION });
      // The open chat is given up before its deletion begins, not once it has succeeded.
      if (rows.some(({ id }) => id === activeId)) {
        setDeletedActive(activeId);
        onActiveDeleted();
      }
      // Not awaited: the dialog is gone at once, and the outcome is told by a notice.
      void deleteThreads(cache, live, rows, reselect);
    },
    /** The screen stays over the new chat that takes the place of a deleted one. */
    coveredId: activeId ?? deletedActive,
  };
}

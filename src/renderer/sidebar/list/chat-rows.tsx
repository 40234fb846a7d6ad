import { type Query, useQueryClient } from '@tanstack/react-query';
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useSelected } from '../../state/observable.ts';
import { useTaskBoard } from '../../tasks/task-queries.ts';
import { useOwnDevice } from '../queries/local-sessions.ts';
import { SERVER_THREADS_KEY } from '../queries/server-threads.ts';
import { useFirstWords } from '../rows/first-words.ts';
import { type OpenTarget, openTargetOf, type SidebarRow } from '../rows/sidebar-row.ts';
import { editableTitle } from '../rows/thread-titles.ts';
import { ChatRowsContext, createChatRows } from './chat-rows-store.ts';
import { DeleteChatDialog } from './delete-chat-dialog.tsx';
import { RenameField } from './rename-field.tsx';
import { titleOf, useRowFocus } from './row-focus.ts';
import { RowHint } from './row-hint.tsx';
import { RowMenu } from './row-menu.tsx';
import { foldedRows, type VisibleOrder, visibleRows } from './visible-order.ts';

interface ChatRowsScopeProps {
  /** The chat that is open, if lists know it. */
  readonly activeId: string | null;
  readonly order: VisibleOrder;
  readonly onOpen: (target: OpenTarget) => void;
  /** The open chat is being deleted. Left to itself, the list opens the next of its chats. */
  readonly onActiveDeleted?: (() => void) | undefined;
  readonly onNewChat: () => void;
  readonly children: ReactNode;
}

/** Around all lists whose rows are walked through as one. Has what there is once for all of them. */
export function ChatRowsScope({ activeId, order, onOpen, onActiveDeleted, onNewChat, children }: ChatRowsScopeProps) {
  const area = useRef<HTMLDivElement>(null);
  const state = useSelected(order, (current) => current);
  const shown = useMemo(() => visibleRows(state), [state]);
  const ids = useMemo(() => shown.map(({ id }) => id), [shown]);
  const focus = useRowFocus(area, ids);

  const open = (row: SidebarRow) => onOpen(openTargetOf(row));
  const { known: firstWords } = useFirstWords();
  const latest = useRef({ open, firstWords });
  useLayoutEffect(() => {
    latest.current = { open, firstWords };
  });
  const [rows] = useState(() =>
    createChatRows({
      open: (row) => latest.current.open(row),
      titleToEdit: (session) => editableTitle(session, latest.current.firstWords),
      titleDrawn: focus.titleDrawn,
    }),
  );
  const { reached } = focus;
  const entry = [reached, activeId].find((id) => id !== null && ids.includes(id)) ?? ids[0] ?? null;
  useLayoutEffect(() => rows.know({ entry }), [rows, entry]);
  const ownDevice = useOwnDevice();
  useEffect(() => rows.know({ ownDevice }), [rows, ownDevice]);
  const board = useTaskBoard();
  useEffect(() => {
    const taskCounts = new Map<string, number>();
    for (const { sessionID } of board?.scheduled ?? []) taskCounts.set(sessionID, (taskCounts.get(sessionID) ?? 0) + 1);
    rows.know({ taskCounts });
  }, [rows, board]);

  useActiveInView(area, activeId, activeId !== null && ids.includes(activeId));
  const deleting = useSelected(rows, (current) => current.deleting);
  /** Another chat takes the place of the open one. */
  const leave = ({ id }: SidebarRow) => {
    if (id !== activeId) return;
    if (onActiveDeleted) return onActiveDeleted();
    const others = [...shown, ...foldedRows(state)].filter((row) => row.local && row.id !== id);
    const next = others.find(({ local }) => local?.directory) ?? others[0];
    if (next) open(next);
    else onNewChat();
  };

  const renaming = useSelected(rows, (current) => current.renaming);
  // Whoever goes to another chat has done with the title.
  useLayoutEffect(() => {
    const field = area.current?.querySelector<HTMLElement>('[data-names-chat]');
    if (rows.state.renaming?.session.id !== activeId) field?.blur();
  }, [rows, activeId]);

  return (
    <ChatRowsContext value={rows}>
      <div ref={area} className="relative" {...focus.handlers}>
        {children}
        {renaming && <RenameField key={renaming.session.id} renaming={renaming} />}
        <RowMenu {...{ area, activeId, focus }} />
      </div>
      <RowHint area={area} />
      {deleting && <DeleteChatDialog row={deleting} focus={focus} onDelete={leave} />}
    </ChatRowsContext>
  );
}

/** A chat that has just begun is listed so soon. */
const LISTED_WITHIN_MS = 5000;

/** Brings the row of the chat that has been opened into view: keys and the search open chats that are out of sight, too. */
function useActiveInView(area: RefObject<HTMLElement | null>, activeId: string | null, isDrawn: boolean): void {
  const cache = useQueryClient();
  const awaited = useRef<{ readonly id: string; readonly until: number }>(null);
  useEffect(() => {
    // At the start the rows still move.
    const isFirst = ({ state }: Query) => state.data === undefined;
    const arriving = cache.isFetching({ queryKey: SERVER_THREADS_KEY, type: 'active', predicate: isFirst });
    const isWanted = activeId !== null && arriving === 0;
    awaited.current = isWanted ? { id: activeId, until: performance.now() + LISTED_WITHIN_MS } : null;
  }, [cache, activeId]);
  useEffect(() => {
    const { id, until } = awaited.current ?? { id: null, until: 0 };
    if (!isDrawn || id === null || id !== activeId) return;
    awaited.current = null;
    // Whoever unfolds a list later looks at something else.
    if (performance.now() < until) titleOf(area.current, id)?.scrollIntoView({ block: 'nearest' });
  }, [area, activeId, isDrawn]);
}

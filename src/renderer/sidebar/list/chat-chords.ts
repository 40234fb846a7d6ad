/*
 * Renders nothing but binds the chords that step through the sidebar's chats in the order
 * `visibleRows` gives, jump to the nth and archive the open one; the jumps pass through `go`,
 * which ignores a missing row and the chat already open.
 */
import { useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import { CHORDS, NTH_CHAT_CHORDS, nextChatChords, previousChatChords } from '../../shortcuts/chords.ts';
import { useShortcut } from '../../shortcuts/use-shortcut.ts';
import { useSelected } from '../../state/observable.ts';
import { archiveThreads } from '../edits/archive-threads.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { useChatRows } from './chat-rows-store.ts';
import { type VisibleOrder, visibleRows } from './visible-order.ts';

type Rows = readonly SidebarRow[];

interface ChatChordsProps {
  readonly order: VisibleOrder;
  readonly activeId: string | null;
}

/** The keys that go from chat to chat as the sidebar shows them, and that put the open one away. */
export function ChatChords({ order, activeId }: ChatChordsProps): null {
  const cache = useQueryClient();
  const { open } = useChatRows();
  const state = useSelected(order, (current) => current);
  const rows = useMemo(() => visibleRows(state), [state]);
  const go = (row: SidebarRow | undefined) => {
    if (row && row.id !== activeId) open(row);
  };
  useShortcut(nextChatChords(), () => go(steppedRow(rows, activeId, 1)));
  useShortcut(previousChatChords(), () => go(steppedRow(rows, activeId, -1)));
  useShortcut(NTH_CHAT_CHORDS, (index) => go(rows[index]));
  useShortcut([CHORDS.archive], () => archiveThreads(cache, activeId === null ? [] : [activeId]));
  return null;
}

function steppedRow(rows: Rows, activeId: string | null, step: 1 | -1): SidebarRow | undefined {
  const index = rows.findIndex(({ id }) => id === activeId);
  // With no listed chat open, a step forward starts at the first row and a step back at the last;
  // an empty list gives undefined.
  if (index === -1) return rows.at(step === 1 ? 0 : -1);
  // Wraps at both ends. Of five rows, the last steps on to 5 % 5 = 0, and the first steps back to
  // -1 % 5 = -1, which `at` counts from the end.
  return rows.at((index + step) % rows.length);
}

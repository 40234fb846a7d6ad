/*
 * Derives a status kind per row from the live store and subscribes the component to the resulting
 * list.
 */
import { useMemo } from 'react';
import { useLive } from '../../live/live-provider.tsx';
import { liveViewOf } from '../../live/live-state.ts';
import type { LiveStoreState } from '../../live/live-store.ts';
import { sameItems } from '../../state/unchanged.ts';
import { type RowStatus, rowStatus } from '../list/row-status.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';

export type StatusKind = RowStatus['kind'];

/** What each row's mark tells. The list stays the same one until a mark changes. */
export function useStatusKinds(rows: readonly SidebarRow[], activeId: string | null): readonly StatusKind[] {
  // The selector remembers its last list, so a store update that changes no kind returns the same
  // array and causes no render. New rows or another open chat start it afresh.
  const selector = useMemo(() => {
    let shown: readonly StatusKind[] = [];
    return (state: LiveStoreState) => {
      const kinds = rows.map((row) => kindOf(row, state, activeId));
      if (!sameItems(shown, kinds)) shown = kinds;
      return shown;
    };
  }, [rows, activeId]);
  return useLive(selector);
}

function kindOf(row: SidebarRow, { live }: LiveStoreState, activeId: string | null): StatusKind {
  const { id, local, serverUnread } = row;
  // Live state is looked up for local chats only; the others are judged by their unread mark and
  // by whether they are open.
  const view = local && liveViewOf(live, id);
  return rowStatus({ live: view, serverUnread, open: id === activeId }).kind;
}

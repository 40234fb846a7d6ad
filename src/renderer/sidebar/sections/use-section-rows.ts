import { useMemo, useState, useSyncExternalStore } from 'react';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { readClock, subscribeToClock } from '../../state/now.ts';
import { useConnection } from '../queries/list-connection.ts';
import { useOwnDevice } from '../queries/local-sessions.ts';
import { useNewChatPlaces, usePendingPages } from '../queries/pending-pages.ts';
import { serverKnowledge, type ThreadListRequest, useServerThreads } from '../queries/server-threads.ts';
import { useFirstWords } from '../rows/first-words.ts';
import { mergeThreadRows, type RowOrder } from '../rows/merge-thread-rows.ts';
import { useSameRows } from '../rows/same-rows.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import type { SectionView } from '../view/sidebar-view.ts';
import { bucketRows, type RowBucket } from './bucket-rows.ts';
import { useStatusKinds } from './row-kinds.ts';

type Rows = readonly SidebarRow[];

/** The chats of this device that the server doesn't have stand here. */
export const UNGROUPED_SECTION = 'ungrouped';

/** What the server lists in a section. In a new order it shows once it is there; until then the old one stays. */
function useSectionList(section: string, { sort, dir }: RowOrder) {
  const wanted = useMemo(() => ({ section, sort, dir }) satisfies ThreadListRequest, [section, sort, dir]);
  const [shown, setShown] = useState(wanted);
  const { data, error, isError, errorUpdateCount, dataUpdatedAt } = useServerThreads(wanted);
  if (shown !== wanted && data) setShown(wanted);
  const list = useServerThreads(shown);
  const connection = useConnection({ data: list.data, error, isError, errorUpdateCount, dataUpdatedAt });
  return { list, request: shown, connection };
}

/** A section's chats, whichever device they are on. `local` are the root chats of this one. */
export function useSectionRows(section: string, order: RowOrder, local: readonly LocalSession[]) {
  const { list, request, connection } = useSectionList(section, order);
  const pages = usePendingPages(list.data?.pages, request, { arrivals: true });
  const standsHere = useNewChatPlaces(request);
  const { known: firstWords } = useFirstWords();
  const isComplete = !list.hasNextPage;

  const merged = useMemo(() => {
    const server = pages.flatMap(({ items }) => items);
    const listed = new Set(server.map(({ id }) => id));
    const { onServer, deleting } = serverKnowledge(pages);
    return mergeThreadRows({
      ...{ server, firstWords, order: request },
      deleting,
      // An edit may have put a chat here before the server does.
      ...(section === UNGROUPED_SECTION && { onServer }),
      serverComplete: isComplete,
      local: local.filter(({ id }) => listed.has(id) || standsHere(id)),
    });
  }, [section, request, pages, isComplete, local, firstWords, standsHere]);

  return { rows: useSameRows(merged), list, request, connection };
}

const today = () => new Date(readClock()).setHours(0, 0, 0, 0);
const NO_ROWS: Rows = [];

/** Splits them anew when they change, and at midnight. */
export function useBuckets(
  rows: Rows,
  { grouping, sort, dir }: Pick<SectionView, 'grouping'> & RowOrder,
  activeId: string | null,
): readonly RowBucket[] {
  const now = useSyncExternalStore(subscribeToClock, today);
  const ownDevice = useOwnDevice();
  const kinds = useStatusKinds(grouping === 'status' ? rows : NO_ROWS, activeId);
  return useMemo(() => {
    const byRow = new Map(rows.map((row, index) => [row, kinds[index]]));
    return bucketRows(rows, { grouping, sort, dir, now, ownDevice, statusOf: (row) => byRow.get(row) ?? 'idle' });
  }, [rows, grouping, sort, dir, now, ownDevice, kinds]);
}

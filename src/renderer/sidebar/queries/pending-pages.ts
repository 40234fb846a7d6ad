import { type QueryClient, useQueryClient } from '@tanstack/react-query';
import { useCallback, useMemo } from 'react';
import type { ThreadView } from '../../../contract/threads.ts';
import type { ThreadListPage } from '../../../shared/thread-list.ts';
import { useSelected } from '../../state/observable.ts';
import { compareRows, DEFAULT_ORDER } from '../rows/merge-thread-rows.ts';
import { asRow, type SidebarRow } from '../rows/sidebar-row.ts';
import { type PendingEntries, type PendingEntry, pendingEditsOf } from './edit-overlays.ts';
import { copied } from './fetch-marks.ts';
import type { ThreadListRequest } from './server-threads.ts';
import { archivedAway, belongsTo, type Placed } from './thread-sections.ts';

type Pages = readonly ThreadListPage[];

/** A list as it will be once the server has made the edits under way: changed, and without those that leave it. */
export function withPendingEdits(pages: Pages, entries: PendingEntries, request: ThreadListRequest): Pages {
  if (entries.size === 0) return pages;
  const edited = pages.map((page) => {
    if (!page.items.some(({ id }) => entries.has(id))) return page;
    const items = page.items.flatMap((thread) => {
      const entry = entries.get(thread.id);
      if (!entry) return thread;
      const changed = { ...thread, ...entry.overlay };
      return belongsTo(request, changed) ? changed : [];
    });
    return copied(page, { ...page, items });
  });
  const archived = [...entries].flatMap(([id, { overlay }]) => (archivedAway(overlay, request.archived) ? id : []));
  if (archived.length === 0) return edited;
  // Otherwise they would come back as chats that only this device knows.
  const [head = NO_PAGE, ...others] = edited;
  return [copied(head, { ...head, onServer: [...new Set([...head.onServer, ...archived])] }), ...others];
}

const NO_PAGE: ThreadListPage = { items: [], next_cursor: null, onServer: [], deleting: [], parked: [], waiting: [] };

/** A list with the chats that edits bring into it, each in its place. */
export function withPendingArrivals(pages: Pages, entries: PendingEntries, request: ThreadListRequest): Pages {
  if (entries.size === 0) return pages;
  const known = pages.length > 0 ? pages : [NO_PAGE];
  const listed = new Set([...(pages[0]?.deleting ?? []), ...pages.flatMap(({ items }) => items.map(({ id }) => id))]);
  const { sort = DEFAULT_ORDER.sort, dir = DEFAULT_ORDER.dir } = request;
  const compare = compareRows({ sort, dir });
  const arriving = [...entries]
    .flatMap(([id, entry]) => {
      const thread = listed.has(id) ? null : arrivalOf(entry, request);
      return thread ? { thread, row: asRow(thread) } : [];
    })
    .sort((one, other) => compare(one.row, other.row));
  if (arriving.length === 0) return pages;

  const before = (row: SidebarRow | null): readonly ThreadView[] => {
    const end = row ? arriving.findIndex((one) => compare(one.row, row) >= 0) : -1;
    return arriving.splice(0, end === -1 ? arriving.length : end).map(({ thread }) => thread);
  };
  return known.map((page, number) => {
    const count = arriving.length;
    const items = page.items.flatMap((thread) => (arriving.length > 0 ? [...before(asRow(thread)), thread] : thread));
    if (number === known.length - 1) items.push(...before(null));
    return arriving.length === count ? page : copied(page, { ...page, items });
  });
}

/** The chat as an edit brings it into the list; null where it doesn't. */
function arrivalOf({ row, earlier, overlay }: PendingEntry, request: ThreadListRequest): ThreadView | null {
  if (!row || [{}, ...earlier].every((shown) => belongsTo(request, { ...row, ...shown }))) return null;
  const thread = { ...row, ...overlay };
  return belongsTo(request, thread) ? thread : null;
}

/** The chats that the server has moved into the list, where lists don't show them yet. */
export function movedInto(cache: QueryClient, request: ThreadListRequest): readonly string[] {
  const edits = pendingEditsOf(cache);
  // What is found may not have the chat at all.
  if (request.q !== undefined) return [];
  return edits.moved().filter((id) => {
    const entry = edits.state.entries.get(id);
    return entry && arrivalOf(entry, request);
  });
}

const NO_PAGES: Pages = [];

/** The pages of a list with the person's latest edits. `request` has to stay the same record. With `arrivals` others join it. */
export function usePendingPages(
  pages: Pages = NO_PAGES,
  request: ThreadListRequest,
  { arrivals = false }: { readonly arrivals?: boolean } = {},
): Pages {
  const entries = useSelected(pendingEditsOf(useQueryClient()), (state) => state.entries);
  return useMemo(() => {
    const edited = withPendingEdits(pages, entries, request);
    return arrivals ? withPendingArrivals(edited, entries, request) : edited;
  }, [pages, entries, request, arrivals]);
}

const NOWHERE: Placed = { pinned_at: null, archived_at: null, group_id: null };

/** Tells of chats that the server didn't know when they were edited whether they stand in the list. */
export function useNewChatPlaces(request: ThreadListRequest): (id: string) => boolean {
  const entries = useSelected(pendingEditsOf(useQueryClient()), (state) => state.entries);
  return useCallback(
    (id) => {
      const { row = null, overlay } = entries.get(id) ?? {};
      return row === null && belongsTo(request, { ...NOWHERE, ...overlay });
    },
    [entries, request],
  );
}

/** Whether a chat that only this device lists waits for the server. */
export function useWaitingForServer(id: string, localOnly: boolean): boolean {
  return useSelected(pendingEditsOf(useQueryClient()), ({ entries }) => localOnly && entries.has(id));
}

import { notifyManager, type QueryClient, useQueryClient } from '@tanstack/react-query';
import { useCallback, useMemo, useState, useSyncExternalStore } from 'react';
import type { ThreadListPage } from '../../../shared/thread-list.ts';
import { sameItems } from '../../state/unchanged.ts';
import { pageMark } from './fetch-marks.ts';
import { SERVER_THREADS_KEY, type ServerThreads, type ThreadListRequest } from './server-threads.ts';
import { belongsTo } from './thread-sections.ts';

type Pages = readonly ThreadListPage[];

/**
 * What all lists together know of the chats of one list, in no order; undefined while no list has ever come. The column may
 * have loaded many while the server could be reached.
 */
export function useKnownPages({ section, archived }: ThreadListRequest): Pages | undefined {
  const pages = useAllPages();
  return useMemo(() => {
    const [first] = pages;
    if (!first) return undefined;
    const threads = new Map(pages.flatMap(({ items }) => items.map((thread) => [thread.id, thread])));
    const items = [...threads.values()].filter((thread) => belongsTo({ section, archived }, thread));
    const deleting = [...new Set(pages.flatMap((page) => page.deleting))];
    // In place of those that no list has got to yet there are the chats of this device.
    return [{ ...first, items, deleting, next_cursor: null, onServer: [] }];
  }, [pages, section, archived]);
}

function useAllPages(): Pages {
  const cache = useQueryClient();
  const [read] = useState(() => pageReader(cache));
  const subscribe = useCallback(
    (tell: () => void) => cache.getQueryCache().subscribe(notifyManager.batchCalls(tell)),
    [cache],
  );
  return useSyncExternalStore(subscribe, read);
}

/** Gives the same list for as long as its pages are the same. */
function pageReader(cache: QueryClient): () => Pages {
  let known: Pages = [];
  return () => {
    const lists = cache.getQueriesData<ServerThreads>({ queryKey: SERVER_THREADS_KEY });
    const pages = lists.flatMap(([, threads]) => threads?.pages ?? []);
    // Of a chat that several lists have, the one that was read last knows best: lists out of sight grow old.
    pages.sort((one, other) => pageMark(one) - pageMark(other));
    if (!sameItems(known, pages)) known = pages;
    return known;
  };
}

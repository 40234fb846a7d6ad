import { focusManager, type Query, type QueryClient, type QueryKey } from '@tanstack/react-query';
import type { LocalSession } from '../../../shared/engine-session.ts';
import type { ThreadListPage } from '../../../shared/thread-list.ts';
import { bridge } from '../../page-bridge.ts';
import { whenQuiet } from '../../state/when-quiet.ts';
import { THREAD_GROUPS_KEY } from './chat-groups.ts';
import { pendingEditsOf } from './edit-overlays.ts';
import { findThreads } from './list-changes.ts';
import { LOCAL_SESSIONS_KEY, rootSessions } from './local-sessions.ts';
import { movedInto } from './pending-pages.ts';
import {
  fetchSectionPage,
  OPEN_THREAD_KEY,
  SERVER_THREADS_KEY,
  type ServerThreads,
  serverThreadsQuery,
  type ThreadListRequest,
} from './server-threads.ts';

/**
 * Brings the server's lists up to date. A long list costs one request while its first page ends where it ended, unless it is
 * to be read whole or the person has moved chats in it.
 */
export function refreshServerThreads(cache: QueryClient, { whole = false }: { readonly whole?: boolean } = {}): void {
  for (const queryKey of [THREAD_GROUPS_KEY, OPEN_THREAD_KEY]) void cache.invalidateQueries({ queryKey });
  const readsAll = whole || pendingEditsOf(cache).moved().length > 0;
  for (const entry of cache.getQueryCache().findAll({ queryKey: SERVER_THREADS_KEY })) {
    const threads = cache.getQueryData<ServerThreads>(entry.queryKey);
    if (!threads || !entry.isActive()) void cache.invalidateQueries({ queryKey: entry.queryKey, exact: true });
    else if (readsAll || threads.pages.length < 2) void readWhole(cache, entry, threads);
    else if (entry.state.fetchStatus !== 'fetching') void refreshFirstPage(cache, entry, threads);
  }
}

/**
 * A list that was there to its end is there to its end again, also when it has grown. Any other is read until it has the
 * chats that have moved into it: they would be gone from the column.
 */
async function readWhole(cache: QueryClient, { queryKey }: Query, { pages }: ServerThreads): Promise<void> {
  const wasComplete = pages.at(-1)?.next_cursor === null;
  // One that is under way may have begun before the change.
  await cache.cancelQueries({ queryKey, exact: true }, { silent: true });
  const request = requestOf(queryKey);
  const moved = movedInto(cache, request);
  const isEnough = (read: readonly ThreadListPage[]) =>
    !wasComplete &&
    read.length >= pages.length &&
    moved.every((id) => read.some(({ items }) => items.some((thread) => thread.id === id)));
  const reading = {
    ...serverThreadsQuery(request),
    pages: Number.POSITIVE_INFINITY,
    getNextPageParam: (page: ThreadListPage, read: readonly ThreadListPage[]) =>
      isEnough(read) ? null : page.next_cursor,
  };
  // A failure stands in the list's own state.
  await cache.fetchInfiniteQuery(reading).catch(() => {});
}

const requestOf = (queryKey: QueryKey) => (queryKey as [string, ThreadListRequest])[1];

async function refreshFirstPage(cache: QueryClient, entry: Query, threads: ServerThreads): Promise<void> {
  try {
    const first = await fetchSectionPage(requestOf(entry.queryKey), null, cache);
    // Whatever has changed the list meanwhile is newer.
    if (cache.getQueryData(entry.queryKey) !== threads) return;
    if (first.next_cursor === threads.pages[0]?.next_cursor) {
      cache.setQueryData<ServerThreads>(entry.queryKey, { ...threads, pages: threads.pages.with(0, first) });
    } else {
      await readWhole(cache, entry, threads);
    }
  } catch (error) {
    entry.setState({
      status: 'error',
      error: error instanceof Error ? error : new Error(String(error)),
      errorUpdateCount: entry.state.errorUpdateCount + 1,
      errorUpdatedAt: Date.now(),
    });
  }
}

const REFRESH_MS = 30_000;
/** Edits of many chats are told one by one. */
const SYNC_SETTLE_MS = 150;

/** Has the server's lists read anew whenever they may have changed, until the returned function is called. */
export function keepListsFresh(cache: QueryClient): () => void {
  const synced = new Set<string>();
  const refreshSoon = whenQuiet(() => {
    const chats = rootSessions(cache.getQueryData<readonly LocalSession[]>(LOCAL_SESSIONS_KEY) ?? []);
    const ids = new Set(chats.flatMap(({ id }) => (synced.has(id) ? id : [])));
    synced.clear();
    // A new chat may stand on any page: read without that one, the list would lose it.
    refreshServerThreads(cache, { whole: findThreads(cache, ids).size < ids.size });
  }, SYNC_SETTLE_MS);
  const refreshWhole = () => refreshServerThreads(cache, { whole: true });
  const timer = setInterval(() => {
    if (focusManager.isFocused()) refreshServerThreads(cache);
  }, REFRESH_MS);
  const { chat } = bridge();
  const ends = [
    chat.onThreadSynced(({ threadId }) => {
      synced.add(threadId);
      refreshSoon();
    }),
    chat.onThreadRefused(refreshSoon),
    chat.onStateNotice(({ kind }) => {
      if (kind === 'box-back') refreshSoon();
    }),
    focusManager.subscribe((focused) => {
      if (focused) refreshWhole();
    }),
    refreshSoon.cancel,
  ];
  return () => {
    clearInterval(timer);
    for (const end of ends) end();
  };
}

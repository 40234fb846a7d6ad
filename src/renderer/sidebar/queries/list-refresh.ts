import { type Query, type QueryClient, useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import { THREAD_GROUPS_KEY } from './chat-groups.ts';
import { rereadLocalSessions } from './local-sessions.ts';
import { fetchSectionPage, SERVER_THREADS_KEY, type ServerThreads, type ThreadListRequest } from './server-threads.ts';

/** Brings the server's lists up to date. A long list costs one request while its first page ends where it ended. */
export function refreshServerThreads(cache: QueryClient): void {
  void cache.invalidateQueries({ queryKey: THREAD_GROUPS_KEY });
  for (const entry of cache.getQueryCache().findAll({ queryKey: SERVER_THREADS_KEY })) {
    const threads = cache.getQueryData<ServerThreads>(entry.queryKey);
    if (!threads || threads.pages.length < 2 || !entry.isActive()) refetchAll(cache, entry);
    else if (entry.state.fetchStatus !== 'fetching') void refreshFirstPage(cache, entry, threads);
  }
}

function refetchAll(cache: QueryClient, { queryKey }: Query): void {
  void cache.invalidateQueries({ queryKey, exact: true });
}

async function refreshFirstPage(cache: QueryClient, entry: Query, threads: ServerThreads): Promise<void> {
  const [, request] = entry.queryKey as [string, ThreadListRequest];
  try {
    const first = await fetchSectionPage(request, null, cache);
    // Whatever has changed the list meanwhile is newer.
    if (cache.getQueryData(entry.queryKey) !== threads) return;
    if (first.next_cursor === threads.pages[0]?.next_cursor) {
      cache.setQueryData<ServerThreads>(entry.queryKey, { ...threads, pages: threads.pages.with(0, first) });
    } else {
      refetchAll(cache, entry);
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

interface ThreadInvalidation {
  /** The chats of this device have changed. */
  sessions(): void;
  /** The server's lists have. */
  server(): void;
}

export function useThreadInvalidation(): ThreadInvalidation {
  const cache = useQueryClient();
  return useMemo(
    () => ({ sessions: () => rereadLocalSessions(cache), server: () => refreshServerThreads(cache) }),
    [cache],
  );
}

/** Runs once the calls have been quiet for a while. */
export function settled(run: () => void, quietMs: number): (() => void) & { cancel(): void } {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const cancel = () => clearTimeout(timer);
  const call = () => {
    cancel();
    timer = setTimeout(run, quietMs);
  };
  return Object.assign(call, { cancel });
}

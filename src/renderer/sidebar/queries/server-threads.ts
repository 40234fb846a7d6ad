import {
  type InfiniteData,
  infiniteQueryOptions,
  keepPreviousData,
  type QueryClient,
  useInfiniteQuery,
} from '@tanstack/react-query';
import type { z } from 'zod';
import type { ThreadView, threadListQuerySchema } from '../../../contract/threads.ts';
import type { ThreadEdit, ThreadListPage } from '../../../shared/thread-list.ts';
import { bridge } from '../../page-bridge.ts';
import { createObservable, type Observable } from '../../state/observable.ts';
import { withoutDeletedThreads } from './deleted-here.ts';
import { beginFetch, markPage } from './fetch-marks.ts';

/** Names one of the server's lists. */
export type ThreadListRequest = Omit<z.input<typeof threadListQuerySchema>, 'cursor'>;
export type ServerThreads = InfiniteData<ThreadListPage, string | null>;

export const SERVER_THREADS_KEY = ['server-threads'] as const;
/** The open chat itself is read anew with the lists. */
export const OPEN_THREAD_KEY = ['open-thread'] as const;
export const CHATS_SECTION: ThreadListRequest = { section: 'all' };

/** How long the answers to a search are kept that nobody looks at; all other lists stay. */
const SEARCH_MEMORY_MS = 300_000;

/** The server's list can't be had; the message is the main process's reason. */
export class ThreadListUnavailable extends Error {}

interface WaitingEdit extends ThreadEdit {
  /** Null for a chat that the server doesn't know yet. */
  readonly row: ThreadView | null;
}

const waiting = createObservable<{ readonly edits: readonly WaitingEdit[] }>({ edits: [] });

/** The edits that the main process still has to bring to the server, of the chats that the latest page tells of. */
export const waitingEdits: Observable<{ readonly edits: readonly WaitingEdit[] }> = waiting;

function noteWaiting({ items, parked, waiting: edits }: ThreadListPage): void {
  const told = edits.flatMap((edit) => {
    const row = items.find(({ id }) => id === edit.id) ?? null;
    return row || parked.includes(edit.id) ? { ...edit, row } : [];
  });
  if (told.length > 0) waiting.set({ edits: told });
}

/** `cursor` is null for the first page. */
export async function fetchSectionPage(
  request: ThreadListRequest,
  cursor: string | null,
  cache?: QueryClient,
): Promise<ThreadListPage> {
  const mark = beginFetch();
  const listed = await bridge().chat.listThreads(cursor === null ? request : { ...request, cursor });
  if (!listed.ok) throw new ThreadListUnavailable(listed.reason);
  noteWaiting(listed.value);
  return markPage(cache ? withoutDeletedThreads(cache, listed.value) : listed.value, mark);
}

export function serverThreadsQuery(request: ThreadListRequest) {
  return infiniteQueryOptions({
    queryKey: [...SERVER_THREADS_KEY, request],
    queryFn: ({ client, pageParam }) => fetchSectionPage(request, pageParam, client),
    initialPageParam: null as string | null,
    getNextPageParam: (page: ThreadListPage) => page.next_cursor,
    refetchOnWindowFocus: false,
    ...(request.q !== undefined && { gcTime: SEARCH_MEMORY_MS }),
    // A page that is fetched again with the same content is a newer page all the same.
    structuralSharing: false,
  });
}

interface ServerThreadsOptions {
  /** Whether a screen that opens asks anew for what is there already, or only where that may have changed. */
  readonly refetchOnMount?: 'always' | 'changed';
  /** The pages of the request before stay until those of the new one are there. */
  readonly keepPrevious?: boolean;
  readonly enabled?: boolean;
}

export function useServerThreads(
  request: ThreadListRequest,
  { refetchOnMount = 'always', keepPrevious = false, enabled = true }: ServerThreadsOptions = {},
) {
  return useInfiniteQuery({
    ...serverThreadsQuery(request),
    refetchOnMount: refetchOnMount === 'always' || (({ state }) => state.isInvalidated),
    enabled,
    ...(keepPrevious && { placeholderData: keepPreviousData }),
  });
}

/** What the first page says of chats that may be on none of the pages. */
export function serverKnowledge(pages: readonly ThreadListPage[]) {
  const [first] = pages;
  return { onServer: new Set(first?.onServer), deleting: new Set(first?.deleting) };
}

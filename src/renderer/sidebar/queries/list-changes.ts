/*
 * Finds and edits chats across all cached server lists, and takes a chat out of them and out of
 * the local sessions with a way back. Edits of pages run through withPages, which carries each
 * page's fetch mark over to its changed copy, so that later comparisons of age still hold. A
 * change that alters nothing gives `undefined`, which leaves the cached list untouched.
 */
import type { QueryClient } from '@tanstack/react-query';
import type { ThreadView } from '../../../contract/threads.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import type { ThreadListPage } from '../../../shared/thread-list.ts';
import { sameItems } from '../../state/unchanged.ts';
import { forgetDeletedHere, markDeletedHere } from './deleted-here.ts';
import { copied, pageMark } from './fetch-marks.ts';
import { LOCAL_SESSIONS_KEY } from './local-sessions.ts';
import { SERVER_THREADS_KEY, type ServerThreads, type ThreadListRequest } from './server-threads.ts';
import { belongsTo } from './thread-sections.ts';

/** The chats with these ids, each as the first list that has it tells. */
export function findThreads(cache: QueryClient, ids: ReadonlySet<string>): ReadonlyMap<string, ThreadView> {
  const found = new Map<string, ThreadView>();
  for (const [, threads] of cache.getQueriesData<ServerThreads>({ queryKey: SERVER_THREADS_KEY })) {
    for (const thread of threads?.pages.flatMap(({ items }) => items) ?? []) {
      // The first list in cache order wins here; fetch marks play no part. Ids that no list has
      // are absent from the result, so a caller can compare sizes to learn whether some are
      // missing.
      if (ids.has(thread.id) && !found.has(thread.id)) found.set(thread.id, thread);
    }
  }
  return found;
}

/** Brings the pages up to date that were fetched before the server made these changes. */
export function overwriteOlderPages(
  cache: QueryClient,
  changes: ReadonlyMap<string, Partial<ThreadView>>,
  since: number,
): void {
  for (const [queryKey] of cache.getQueriesData<ServerThreads>({ queryKey: SERVER_THREADS_KEY })) {
    // The request in the key decides whether a changed chat still belongs to this list.
    const request = queryKey[1] as ThreadListRequest;
    cache.setQueryData<ServerThreads>(queryKey, (threads) => {
      if (!threads) return undefined;
      return withPages(threads, (page) => {
        // `since` itself counts as older: with 5, pages marked 4 and 5 are changed and one marked
        // 6 is left. A page without a mark counts as 0, so it is changed too.
        if (pageMark(page) > since || !page.items.some(({ id }) => changes.has(id))) return null;
        const items = page.items.flatMap((thread) => {
          const change = changes.get(thread.id);
          if (!change) return thread;
          const changed = { ...thread, ...change };
          // A chat that no longer fits drops out. None is added to a list that it now fits.
          return belongsTo(request, changed) ? changed : [];
        });
        return { items };
      });
    });
  }
}

/** Takes a chat that is being deleted out of all lists, for good. The function that it gives brings it back. */
export function hideThread(cache: QueryClient, id: string): () => void {
  markDeletedHere(cache, id);
  const showSession = hideLocalSession(cache, id);
  const showRow = hideServerRow(cache, id);
  return () => {
    forgetDeletedHere(cache, id);
    showSession();
    showRow();
  };
}

function hideLocalSession(cache: QueryClient, id: string): () => void {
  const change = (changed: (sessions: readonly LocalSession[]) => readonly LocalSession[] | undefined) =>
    cache.setQueryData<readonly LocalSession[]>(LOCAL_SESSIONS_KEY, (sessions) => sessions && changed(sessions));

  const listed = cache.getQueryData<readonly LocalSession[]>(LOCAL_SESSIONS_KEY) ?? [];
  const index = listed.findIndex((session) => session.id === id);
  const session = listed[index];
  if (!session) return () => {};
  change((sessions) => sessions.toSpliced(index, 1));
  // A chat that a new reading has already brought back isn't added a second time.
  return () => {
    change((sessions) =>
      sessions.some((known) => known.id === id) ? undefined : sessions.toSpliced(index, 0, session),
    );
  };
}

/** Takes a chat's row out of every list. The function that it gives puts it back. */
function hideServerRow(cache: QueryClient, id: string): () => void {
  // The places are noted before any row goes, since the indexes count rows of the full pages.
  const places = cache
    .getQueriesData<ServerThreads>({ queryKey: SERVER_THREADS_KEY })
    .flatMap(([queryKey, threads]) => (threads ? placesOf(id, threads).map((place) => ({ ...place, queryKey })) : []));
  // The first page of each list gets the id in `deleting` even if the chat isn't listed there; a
  // later page changes only if it has the row.
  changePages(cache, ({ items, deleting }, pageNumber) => {
    const isFirst = pageNumber === 0;
    if (!isFirst && !lists(items, id)) return null;
    return { items: items.filter((row) => row.id !== id), ...(isFirst && { deleting: [...deleting, id] }) };
  });

  return () => {
    changePages(cache, ({ deleting }) =>
      deleting.includes(id) ? { deleting: deleting.filter((deleted) => deleted !== id) } : null,
    );
    for (const { queryKey, pageNumber, index, row } of places) {
      cache.setQueryData<ServerThreads>(queryKey, (threads) => {
        // Leaves a list that is gone or already shows the chat. This check runs anew for each
        // place, so a chat that stood twice in one list comes back once.
        if (!threads || threads.pages.some(({ items }) => lists(items, id))) return undefined;
        return withPages(threads, ({ items }, number) =>
          number === pageNumber ? { items: items.toSpliced(index, 0, row) } : null,
        );
      });
    }
  };
}

const lists = (items: readonly ThreadView[], id: string) => items.some((row) => row.id === id);

function placesOf(id: string, { pages }: ServerThreads) {
  return pages.flatMap(({ items }, pageNumber) =>
    items.flatMap((row, index) => (row.id === id ? [{ pageNumber, index, row }] : [])),
  );
}

type PageChange = Partial<Pick<ThreadListPage, 'items' | 'deleting'>>;

type ChangePage = (page: ThreadListPage, pageNumber: number) => PageChange | null;

function changePages(cache: QueryClient, changeOf: ChangePage): void {
  cache.setQueriesData<ServerThreads>({ queryKey: SERVER_THREADS_KEY }, (threads) =>
    threads ? withPages(threads, changeOf) : undefined,
  );
}

/** Undefined where no page changes: the cache then leaves the list as it is. */
function withPages(threads: ServerThreads, changeOf: ChangePage): ServerThreads | undefined {
  const pages = threads.pages.map((page, pageNumber) => {
    const change = changeOf(page, pageNumber);
    // Marks hang on the page object, so a bare copy would count as 0 and look older than every
    // fetched page. Pages without a change stay the same objects, which the comparison below
    // relies on.
    return change ? copied(page, { ...page, ...change }) : page;
  });
  return sameItems(pages, threads.pages) ? undefined : { ...threads, pages };
}

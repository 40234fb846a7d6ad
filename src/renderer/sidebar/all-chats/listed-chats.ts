import { useMemo } from 'react';
import { THREAD_LIST_QUERY_MAX } from '../../../contract/thread-limits.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { SEARCH_DELAY_MS, useDelayed } from '../../state/use-delayed.ts';
import { useKnownPages } from '../queries/known-pages.ts';
import { useConnection } from '../queries/list-connection.ts';
import { usePendingPages } from '../queries/pending-pages.ts';
import { serverKnowledge, type ThreadListRequest, useServerThreads } from '../queries/server-threads.ts';
import { useFirstWords } from '../rows/first-words.ts';
import { compareRows, mergeThreadRows, type RowOrder } from '../rows/merge-thread-rows.ts';
import { useSameRows } from '../rows/same-rows.ts';
import { serverQuery, titleMatcher } from '../search/title-search.ts';

export const FILTERS = [
  ['active', 'Активные'],
  ['archived', 'Архив'],
  ['all', 'Все'],
] as const;
export type Filter = (typeof FILTERS)[number][0];

const ARCHIVED = { active: 'false', archived: 'true', all: 'all' } as const satisfies Record<Filter, string>;

interface Wanted {
  /** Which of the server's lists. */
  readonly section?: string;
  readonly filter: Filter;
  readonly order: RowOrder;
  readonly search: string;
  /** The chats of this device. */
  readonly local: readonly LocalSession[];
  /** Those of them that stand in the list although the server doesn't list them there; left out, all do. */
  readonly unlisted?: ReadonlySet<string> | undefined;
}

export const NONE_UNLISTED: ReadonlySet<string> = new Set();

/** All chats that the person has asked for, as far as they are known. */
export function useListedChats({ section = 'all', filter, order, search, local, unlisted }: Wanted) {
  const typed = search.trim();
  const settled = serverQuery(useDelayed(typed, SEARCH_DELAY_MS), THREAD_LIST_QUERY_MAX);
  const request = useMemo<ThreadListRequest>(
    () => ({ section, archived: ARCHIVED[filter], ...order, ...(settled && { q: settled }) }),
    [section, filter, order, settled],
  );
  const list = useServerThreads(request, { keepPrevious: true });
  const keptPages = useKnownPages(request);
  // Without an answer, what is known from before is searched and put in order here.
  const isUnanswered = list.isError && list.data === undefined;
  const knownPages = isUnanswered ? keptPages : list.data?.pages;
  const connection = useConnection({ ...list, data: knownPages });
  // Nobody but the server knows whether a chat that joins the list is one that was sought.
  const pages = usePendingPages(knownPages, request, { arrivals: isUnanswered || settled === '' });
  const isComplete = pages.length === 0 || !list.hasNextPage;
  const isLagging = serverQuery(typed, THREAD_LIST_QUERY_MAX) !== settled || list.isPlaceholderData;

  const { known: firstWords } = useFirstWords();
  const merged = useMemo(() => {
    const server = pages.flatMap(({ items }) => items);
    const ids = new Set(server.map(({ id }) => id));
    const rows = mergeThreadRows({
      server,
      serverComplete: isComplete,
      local: unlisted ? local.filter(({ id }) => ids.has(id) || unlisted.has(id)) : local,
      firstWords,
      order,
      ...serverKnowledge(pages),
    });
    return isUnanswered ? rows.sort(compareRows(order)) : rows;
  }, [pages, isComplete, isUnanswered, unlisted, local, firstWords, order]);
  const rows = useMemo(() => {
    const isMatch = titleMatcher(typed);
    const isSearched = !isLagging && !isUnanswered;
    return merged.filter(({ title, server }) => typed === '' || (server !== null && isSearched) || isMatch(title));
  }, [merged, typed, isLagging, isUnanswered]);
  return { rows: useSameRows(rows), list, connection, typed, settled, isLagging };
}

interface EmptyList {
  readonly filter: Filter;
  readonly typed: string;
  readonly offline: boolean;
}

export function emptyNote({ filter, typed, offline }: EmptyList): string {
  if (typed !== '') return `Ничего не найдено по «${typed}»`;
  if (offline) return filter === 'archived' ? 'Архив недоступен без связи' : 'На этом компьютере чатов нет';
  return filter === 'archived' ? 'Архив пуст' : 'Чатов пока нет';
}

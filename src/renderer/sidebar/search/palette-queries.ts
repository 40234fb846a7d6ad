/*
 * Gathers what the search palette can show: chats already in memory, chats whose titles the server
 * finds, and messages in which it finds the words. Both kinds of chats pass through
 * `mergeThreadRows` and come out as sidebar rows, while messages stay as hits. The two server
 * searches run only for a non-empty query and keep the previous answer while the next is on its
 * way; `fresh` tells the caller which of the two it has.
 */
import { keepPreviousData, useQuery, useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import { THREAD_LIST_QUERY_MAX, TRANSCRIPT_SEARCH_QUERY_MAX } from '../../../contract/thread-limits.ts';
import type { TranscriptSearchHit } from '../../../contract/transcript-search.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import type { ThreadListPage } from '../../../shared/thread-list.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { wasDeletedHere } from '../queries/deleted-here.ts';
import { useKnownPages } from '../queries/known-pages.ts';
import { OFFLINE_REASONS } from '../queries/list-connection.ts';
import { usePendingPages } from '../queries/pending-pages.ts';
import { CHATS_SECTION, serverKnowledge, type ThreadListRequest, useServerThreads } from '../queries/server-threads.ts';
import { useFirstWords } from '../rows/first-words.ts';
import { compareRows, DEFAULT_ORDER, mergeThreadRows } from '../rows/merge-thread-rows.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { serverQuery } from './title-search.ts';

const SERVER_TITLE_LIMIT = 20;
const TRANSCRIPT_LIMIT = 20;
/** How long answers are kept that nobody looks at. */
const MEMORY_MS = 300_000;

type Rows = readonly SidebarRow[];

const LATEST_FIRST = compareRows(DEFAULT_ORDER);

/** The chats that are known without asking, the latest first. */
export function useKnownChats(
  local: readonly LocalSession[],
  serverFailed: boolean,
): { loaded: Rows; searchable: Rows } {
  const { known: firstWords } = useFirstWords();
  const list = useServerThreads(CHATS_SECTION, { refetchOnMount: 'changed' });
  const pages = usePendingPages(list.data?.pages, CHATS_SECTION);
  // Two sets of pages are kept apart: `pages` are those of the list itself, `known` those that
  // `useKnownPages` gives for the same section.
  const known = usePendingPages(useKnownPages(CHATS_SECTION), CHATS_SECTION);
  // With no pages at all there is nothing to wait for, so the local chats are shown to the end;
  // otherwise the older ones wait until the last page is there.
  const isComplete = pages.length === 0 || !list.hasNextPage;
  // Merging goes over all the rows, so it is done again only when one of its sources has changed.
  // `searchable` is sorted afterwards because the merge keeps the order in which the server's
  // chats arrive. Once the server has failed, `onServer` is left out, and local chats it lists
  // further down can be found here too.
  return useMemo(() => {
    const { onServer, deleting } = serverKnowledge(pages);
    const all = { server: threadsOf(known), local, firstWords, deleting: serverKnowledge(known).deleting };
    const lists = { server: threadsOf(pages), local, firstWords, deleting };
    return {
      loaded: mergeThreadRows({ ...lists, serverComplete: isComplete, onServer }),
      // Those that the server has further down are its to find, as long as it can.
      searchable: mergeThreadRows({ ...all, serverComplete: true, ...(!serverFailed && { onServer }) }).sort(
        LATEST_FIRST,
      ),
    };
  }, [pages, known, isComplete, local, firstWords, serverFailed]);
}

const threadsOf = (pages: readonly ThreadListPage[]) => pages.flatMap(({ items }) => items);

interface ServerTitles {
  readonly rows: Rows;
  /** They answer what was asked for last. */
  readonly fresh: boolean;
  readonly failed: boolean;
}

/** The chats whose titles the server finds, those in the archive too. */
export function useServerTitles(text: string, local: readonly LocalSession[]): ServerTitles {
  const q = serverQuery(text, THREAD_LIST_QUERY_MAX);
  const { known: firstWords } = useFirstWords();
  const request = useMemo<ThreadListRequest>(
    () => ({ q, section: 'all', archived: 'all', limit: SERVER_TITLE_LIMIT }),
    [q],
  );
  const found = useServerThreads(request, { enabled: q !== '', keepPrevious: true });
  // An emptied field drops the pages at once; otherwise the kept answer to the previous query
  // would still be shown.
  const pages = usePendingPages(q === '' ? undefined : found.data?.pages, request);
  const rows = useMemo(() => {
    const server = threadsOf(pages);
    const ids = new Set(server.map(({ id }) => id));
    // Local chats only lend their own titles and sessions to what the server found. Those it
    // didn't find are filtered out, as they are no answer to this query.
    return mergeThreadRows({ server, serverComplete: false, local: local.filter(({ id }) => ids.has(id)), firstWords });
  }, [pages, local, firstWords]);
  // An empty query has nothing to wait for. Otherwise the rows are stale while no answer is there
  // or the previous one stands in.
  return { rows, fresh: q === '' || !(found.isPending || found.isPlaceholderData), failed: found.isError };
}

type TranscriptOutcome =
  { readonly kind: 'hits'; readonly hits: readonly TranscriptSearchHit[] } | { readonly kind: 'offline' | 'failed' };

/**
 * One shared object, so that an empty query gives the same outcome on each render.
 */
const NO_HITS: TranscriptOutcome = { kind: 'hits', hits: [] };

/** The messages in which the server finds the words. */
export function useTranscripts(text: string): { readonly outcome: TranscriptOutcome; readonly fresh: boolean } {
  const q = serverQuery(text, TRANSCRIPT_SEARCH_QUERY_MAX);
  const cache = useQueryClient();
  const { data, isPending, isPlaceholderData } = useQuery({
    queryKey: ['transcripts', q],
    // A refusal is returned as data instead of thrown, so the query counts as answered and the
    // outcome itself says whether the connection or the search failed.
    async queryFn(): Promise<TranscriptOutcome> {
      const found = await bridge().chat.searchTranscripts({ q, limit: TRANSCRIPT_LIMIT }).catch(refusalOf);
      if (found.ok) return { kind: 'hits', hits: found.value.items };
      return { kind: OFFLINE_REASONS.has(found.reason) ? 'offline' : 'failed' };
    },
    enabled: q !== '',
    placeholderData: keepPreviousData,
    refetchOnWindowFocus: false,
    gcTime: MEMORY_MS,
  });
  if (q === '' || !data) return { outcome: NO_HITS, fresh: q === '' || !isPending };
  // Filtering happens on each render and not in the query, so a chat deleted after the answer
  // arrived disappears from the cached hits too. For a refusal this is `false`, and `data` passes
  // through unchanged; an empty array is still truthy and stays an answer without hits.
  const hits = data.kind === 'hits' && data.hits.filter(({ thread_id }) => !wasDeletedHere(cache, thread_id));
  return { outcome: hits ? { kind: 'hits', hits } : data, fresh: !isPlaceholderData };
}

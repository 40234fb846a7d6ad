/*
 * Runs the sidebar's queries against a fake bridge whose thread list is a table of pages by
 * cursor. Most tests open the list with `showThreads`, change what the server would answer,
 * trigger a refresh or a local change, and then compare the ids shown on each page and the number
 * of requests made. `listed` and the bridge's answers are shared by the tests, so they are set
 * anew before each one.
 */
import { InfiniteQueryObserver, type QueryClient, QueryObserver } from '@tanstack/react-query';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal, success } from '../../../shared/result.ts';
import type { ThreadListPage } from '../../../shared/thread-list.ts';
import { createLiveStore } from '../../live/live-store.ts';
import { createSidebarQueryClient } from '../../state/query-client.ts';
import { sameItems } from '../../state/unchanged.ts';
import { main } from '../../testing/fake-bridge.ts';
import { session, thread } from '../../testing/sample-chats.ts';
import { wasDeletedHere } from './deleted-here.ts';
import { lastFetchMark, pageMark } from './fetch-marks.ts';
import { hideThread } from './list-changes.ts';
import { keepListsFresh, refreshServerThreads } from './list-refresh.ts';
import { LOCAL_SESSIONS_KEY, localSessionsQuery, rereadLocalSessions } from './local-sessions.ts';
import {
  CHATS_SECTION,
  type ServerThreads,
  serverKnowledge,
  serverThreadsQuery,
  ThreadListUnavailable,
} from './server-threads.ts';

const { queryKey } = serverThreadsQuery(CHATS_SECTION);

/** The server's list, by the cursors of its pages. */
let listed: Record<string, ThreadListPage>;
/**
 * Refreshes aren't awaited by their callers, so results are polled for, every millisecond.
 */
const soon = (check: () => void) => vi.waitFor(check, { interval: 1 });
const requests = () => main.received('chatListThreads').length;

/**
 * Each character of `ids` is one chat: page('ab', 'second') holds the chats a and b and points to
 * the page under 'second'. A null cursor ends the list.
 */
function page(ids: string, next_cursor: string | null = null): ThreadListPage {
  return {
    items: [...ids].map((id) => thread(id)),
    next_cursor,
    onServer: [...ids],
    deleting: [],
    parked: [],
    waiting: [],
  };
}

beforeEach(() => {
  vi.stubGlobal('addEventListener', () => {});
  listed = { first: page('ab', 'second'), second: page('cd', 'third'), third: page('e') };
  // `listed` is read at the time of each request, so a test can replace a page or the whole table
  // midway.
  main.reset({ answers: { chatListThreads: (query) => success(listed[query?.cursor ?? 'first']!) } });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

/** A screen shows the list, of which these many pages are fetched. */
async function showThreads(pages: number): Promise<QueryClient> {
  const cache = createSidebarQueryClient();
  const observer = new InfiniteQueryObserver(cache, serverThreadsQuery(CHATS_SECTION));
  // The subscription starts the first fetch, and further pages can follow only once that one has
  // arrived.
  observer.subscribe(() => {});
  await soon(() => expect(threadsIn(cache)).toBeDefined());
  for (let fetched = 1; fetched < pages; fetched += 1) await observer.fetchNextPage();
  return cache;
}

const threadsIn = (cache: QueryClient) => cache.getQueryData<ServerThreads>(queryKey);
const pagesIn = (cache: QueryClient) => threadsIn(cache)?.pages ?? [];
const shownIn = (cache: QueryClient) =>
  pagesIn(cache)
    .map(({ items }) => items.map(({ id }) => id).join(''))
    .join(' ');

/** Holds back the server's next answer until it is told to come. */
function holdAnswer(): (answer?: 'fails') => void {
  // Only one request is held: the usual answer is put back as soon as that request arrives, so
  // later ones are answered at once. The caller decides by the argument whether the held one
  // succeeds or is refused.
  const answer = main.answers.chatListThreads!;
  let come: (how?: 'fails') => void = () => {};
  const coming = new Promise<'fails' | undefined>((resolve) => {
    come = resolve;
  });
  main.answers.chatListThreads = async (query) => {
    main.answers.chatListThreads = answer;
    return (await coming) === 'fails' ? refusal('unreachable') : answer(query);
  };
  return (how) => come(how);
}

test('a long list is refreshed by one request while its first page ends where it ended', async () => {
  const cache = await showThreads(3);
  const [, ...rest] = pagesIn(cache);
  const mark = lastFetchMark();
  listed.first = page('ba', 'second');
  refreshServerThreads(cache);
  await soon(() => expect(shownIn(cache)).toBe('ba cd e'));
  // Three requests opened the list, and the refresh added just one, since the first page still
  // ends at the cursor 'second'.
  expect(requests()).toBe(4);
  expect(sameItems(pagesIn(cache).slice(1), rest)).toBe(true);
  // Only the first page has a mark newer than the one taken before the refresh; the others are the
  // same pages as before.
  expect(pagesIn(cache).map((shown) => pageMark(shown) > mark)).toEqual([true, false, false]);

  // Now the first page ends at 'later', so the old second page no longer follows it and the rest
  // has to be fetched too. Otherwise a, which moved down, would be missing.
  listed = { first: page('xb', 'later'), later: page('acd', 'third'), third: page('e') };
  refreshServerThreads(cache);
  await soon(() => expect(shownIn(cache)).toBe('xb acd e'));
});

test('a new chat of this device stays in a long list, on whichever page the server has it', async () => {
  const cache = await showThreads(3);
  cache.setQueryData(LOCAL_SESSIONS_KEY, [session('a'), session('x'), session('part', { parentID: 'x' })]);
  const stop = keepListsFresh(cache);
  // Neither push needs the long list in full: 'part' is a chat with a parent, and a is on the
  // first page already. Together they cost one request on top of the three that opened the list.
  main.push('chatThreadSynced', { threadId: 'part', cause: 'checkpoint' });
  main.push('chatThreadSynced', { threadId: 'a', cause: 'checkpoint' });
  await soon(() => expect(requests()).toBe(4));
  // The first page stays as it was and still ends at 'second', so a refresh of that page alone
  // would never show x.
  listed.second = page('cxd', 'third');
  main.push('chatThreadSynced', { threadId: 'x', cause: 'checkpoint' });
  await soon(() => expect(shownIn(cache)).toBe('ab cxd e'));
  stop();
});

test('what changes while a refresh is under way is not undone by its answer', async () => {
  const cache = await showThreads(2);
  const answer = holdAnswer();
  refreshServerThreads(cache);
  // Taken before the chat is hidden, to show below that a local change leaves the page's fetch
  // mark as it was.
  const mark = pageMark(pagesIn(cache)[0]);
  hideThread(cache, 'a');
  const changed = threadsIn(cache);
  answer();
  // Nothing is expected to happen, so there is nothing to poll for; a timer gives the late answer
  // time to be handled.
  await new Promise((resolve) => setTimeout(resolve));
  // The very same object is still cached, so the answer, which still has a, wasn't written over
  // the change.
  expect(threadsIn(cache)).toBe(changed);
  expect(shownIn(cache)).toBe('b cd');
  expect(pageMark(changed?.pages[0])).toBe(mark);
});

test('a refresh that fails leaves the list and tells of the failure', async () => {
  const cache = await showThreads(2);
  const answer = holdAnswer();
  refreshServerThreads(cache);
  answer('fails');
  await soon(() => expect(cache.getQueryState(queryKey)?.status).toBe('error'));
  // The failure is counted once, and the pages fetched earlier stay beside the error.
  expect(cache.getQueryState(queryKey)).toMatchObject({
    error: new ThreadListUnavailable('unreachable'),
    errorUpdateCount: 1,
  });
  expect(shownIn(cache)).toBe('ab cd');
});

test('a list that is being fetched isn’t fetched besides', async () => {
  const cache = await showThreads(2);
  const answer = holdAnswer();
  const fetching = cache.refetchQueries({ queryKey });
  refreshServerThreads(cache);
  answer();
  await fetching;
  // Two requests opened the list and two fetched both pages again; a refresh of its own would have
  // made a fifth.
  expect(requests()).toBe(4);
});

test('a chat that is being deleted is on no page, and comes back to its place when that fails', async () => {
  const cache = await showThreads(2);
  cache.setQueryData(LOCAL_SESSIONS_KEY, [session('x'), session('b'), session('y')]);
  const sessions = () =>
    cache
      .getQueryData(localSessionsQuery(createLiveStore()).queryKey)
      ?.map(({ id }) => id)
      .join('');
  const answer = holdAnswer();
  const fetching = cache.refetchQueries({ queryKey });
  // The chat is hidden while the server's answer, which still lists b, is under way.
  const bringBack = hideThread(cache, 'b');
  expect([shownIn(cache), sessions()]).toEqual(['a cd', 'xy']);
  answer();
  await fetching;
  // The fetched pages had b again, but it is filtered out and told of as being deleted instead.
  expect(shownIn(cache)).toBe('a cd');
  expect(serverKnowledge(pagesIn(cache)).deleting).toEqual(new Set('b'));

  expect(wasDeletedHere(cache, 'b')).toBe(true);
  bringBack();
  // Both lists have b back between its old neighbours, though a fetch has replaced the server's
  // pages meanwhile.
  expect([shownIn(cache), sessions()]).toEqual(['ab cd', 'xby']);
  expect(pagesIn(cache).flatMap(({ deleting }) => deleting)).toEqual([]);
  // A second call changes nothing, and later fetches no longer leave b out.
  bringBack();
  await cache.refetchQueries({ queryKey });
  expect([shownIn(cache), sessions()]).toEqual(['ab cd', 'xby']);
});

test('the chats of this device are read when the engine is ready, and anew whenever they change', async () => {
  const answers: (() => void)[] = [];
  const readings = () => answers.length;
  let sessions = [session('chat'), session('part', { parentID: 'chat' })];
  main.answers.chatListSessions = () => {
    // The list is captured when the reading starts, so the first answer lacks 'new' even if it is
    // given after the change.
    const answer = success(sessions);
    return new Promise((resolve) => answers.push(() => resolve(answer)));
  };
  const cache = createSidebarQueryClient();
  const live = createLiveStore();
  const query = localSessionsQuery(live);
  const observer = new QueryObserver(cache, { ...query, enabled: false });
  observer.subscribe(() => {});
  // While the query is disabled, as before the engine is ready, a change starts no reading.
  rereadLocalSessions(cache);
  expect(readings()).toBe(0);

  observer.setOptions({ ...query, enabled: true });
  await soon(() => expect(readings()).toBe(1));
  sessions = [session('new'), ...sessions];
  // The first reading is still unanswered, so the change must start a second one rather than
  // settle for the older list.
  rereadLocalSessions(cache);
  await soon(() => expect(readings()).toBe(2));
  for (const answer of answers) answer();
  await soon(() => expect(observer.getCurrentResult().data?.map(({ id }) => id)).toEqual(['new', 'chat', 'part']));
  // The reading also fills the live store, which now leads from a part to its root chat.
  expect(live.state.kinship.rootOf('part')).toBe('chat');
});

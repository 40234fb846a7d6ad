/*
 * Runs the sidebar's edits against a fake main process and a real query client, and checks what
 * the lists show at each step. `chats` plays the server: `listThreads` reads it and `change`
 * writes it. What a person would see comes from `shown`, which lays the pending edits over the
 * cached pages. A test loads lists with `show`, makes an edit, and reads the outcome through
 * `shown`, `told` and `pending`. By assigning to `main.answers` it makes the server refuse, queue
 * or delay; `beforeEach` resets that.
 */
import { InfiniteQueryObserver, type QueryClient } from '@tanstack/react-query';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import type { ThreadPatch, ThreadView } from '../../../contract/threads.ts';
import { refusal, success } from '../../../shared/result.ts';
import type { ThreadListPage } from '../../../shared/thread-list.ts';
import { toast } from '../../kit/toast-store.ts';
import { createSidebarQueryClient } from '../../state/query-client.ts';
import { main } from '../../testing/fake-bridge.ts';
import { thread } from '../../testing/sample-chats.ts';
import { cachedGroups, threadGroupsQuery } from '../queries/chat-groups.ts';
import { pendingEditsOf } from '../queries/edit-overlays.ts';
import { lastFetchMark } from '../queries/fetch-marks.ts';
import { hideThread } from '../queries/list-changes.ts';
import { refreshServerThreads } from '../queries/list-refresh.ts';
import { withPendingArrivals, withPendingEdits } from '../queries/pending-pages.ts';
import { type ServerThreads, serverThreadsQuery, type ThreadListRequest } from '../queries/server-threads.ts';
import { inSection } from '../queries/thread-sections.ts';
import { archiveThreads } from './archive-threads.ts';
import { deleteGroup, renameGroup, shiftGroupBy } from './group-edits.ts';
import { followEdits, patchThreads } from './patch-threads.ts';
import { setPinned } from './thread-moves.ts';

// Spied on, not replaced: notices work as usual while their calls are recorded.
vi.mock(import('../../kit/toast-store.ts'), { spy: true });

/**
 * So small that six chats fill three pages, and a refresh of the first page misses the older ones.
 */
const PAGE_SIZE = 2;
const PINNED: ThreadListRequest = { section: 'pinned' };
const CHATS: ThreadListRequest = { section: 'ungrouped' };

/** The server's chats, each as old as its letter says. */
let chats: ThreadView[];
let cache: QueryClient;
let stop: () => void;

/**
 * The cursor is the index of the next chat as text. For `abcdef` the first page is `ab` with
 * cursor "2", then `cd` with "4", then `ef` with null, as 6 isn't below 6.
 */
function listThreads({ section = 'all', cursor }: ThreadListRequest & { readonly cursor?: string | undefined } = {}) {
  const listed = chats.filter((chat) => inSection(chat, section) && chat.archived_at === null);
  const start = Number(cursor ?? 0);
  const end = start + PAGE_SIZE;
  const items = listed.slice(start, end).map((chat) => ({ ...chat }));
  // The ids of all chats, archived ones and those of other sections included.
  const onServer = chats.map(({ id }) => id);
  return success({
    items,
    next_cursor: end < listed.length ? `${end}` : null,
    onServer,
    deleting: [],
    parked: [],
    waiting: [],
  });
}

/**
 * Fields are compared with undefined, because a `group_id` of null is a real change: it takes the
 * chat out of its group.
 */
function change(id: string, { pinned, archived, group_id, read }: ThreadPatch): void {
  chats = chats.map((chat) => {
    if (chat.id !== id) return chat;
    return {
      ...chat,
      ...(pinned !== undefined && { pinned_at: pinned ? 1 : null }),
      ...(archived !== undefined && { archived_at: archived ? 1 : null }),
      ...(group_id !== undefined && { group_id }),
      ...(read !== undefined && { unread: !read }),
    };
  });
}

beforeEach(() => {
  vi.stubGlobal('addEventListener', () => {});
  vi.mocked(toast).mockClear();
  // `a` gets 100 and `f` 95, so the alphabet runs from the newest chat to the oldest.
  chats = [...'abcdef'].map((id, age) => thread(id, { last_turn_at: 100 - age }));
  main.reset({
    answers: {
      chatListThreads: (query) => listThreads(query),
      chatPatchThread({ id, patch }) {
        change(id, patch);
        return success({ state: 'applied' });
      },
    },
  });
  cache = createSidebarQueryClient();
  // From here on, pushed events about synced and refused chats reach the edits of this cache;
  // `stop` ends that before the cache is cleared.
  stop = followEdits(cache);
});
afterEach(() => {
  stop();
  cache.clear();
  vi.unstubAllGlobals();
});

/** A section shows the list, all of it or its first page. */
async function show(request: ThreadListRequest, isWhole = true): Promise<void> {
  // Subscribing starts the fetch, and the subscription is kept so that the query stays in use for
  // later refreshes.
  const observer = new InfiniteQueryObserver(cache, serverThreadsQuery(request));
  observer.subscribe(() => {});
  await vi.waitFor(() => expect(observer.getCurrentResult().isSuccess).toBe(true), { interval: 1 });
  while (isWhole && observer.getCurrentResult().hasNextPage) await observer.fetchNextPage();
}

/**
 * The ids in the order of the list, joined into one word; a list that was never read gives an
 * empty one.
 */
function shown(request: ThreadListRequest): string {
  const { pages = [] } = cache.getQueryData<ServerThreads>(serverThreadsQuery(request).queryKey) ?? {};
  const { entries } = pendingEditsOf(cache).state;
  // Edits are laid over the rows already there first, then chats that the edits bring into this
  // list are added.
  const edited = withPendingArrivals(withPendingEdits(pages, entries, request), entries, request);
  return edited.flatMap(({ items }: ThreadListPage) => items.map(({ id }) => id)).join('');
}

const pending = () => pendingEditsOf(cache).state.entries.size;
/**
 * The titles with which notices were first shown; a later rewording through `change` doesn't
 * appear here.
 */
const told = () => vi.mocked(toast).mock.calls.map(([{ title }]) => title);
/**
 * Waits until no edit is pending and no list is being read, both at the same moment.
 */
const quiet = () => vi.waitFor(() => expect([pending(), cache.isFetching()]).toEqual([0, 0]), { interval: 1 });

test('an edit is seen at once, and at no moment between the answer and the newer lists is the chat elsewhere', async () => {
  change('e', { pinned: true });
  await Promise.all([show(PINNED), show(CHATS)]);
  expect([shown(PINNED), shown(CHATS)]).toEqual(['e', 'abcdf']);

  const seen = new Set<string>();
  // Both lists go into one string, so a chat that is in both or in neither for a moment leaves a
  // trace.
  const note = () => void seen.add(`${shown(PINNED)}|${shown(CHATS)}`);
  // What is shown depends on the cached pages and on the pending edits, so changes of either are
  // watched.
  const ends = [cache.getQueryCache().subscribe(note), pendingEditsOf(cache).subscribe(note)];
  // A cheap refresh reads the first page alone, where the old chat isn't.
  setPinned(cache, 'e', false);
  note();
  refreshServerThreads(cache);
  await vi.waitFor(() => expect(pendingEditsOf(cache).moved()).toEqual(['e']), { interval: 1 });
  // The first refresh was started before the answer was in; this one is certain to ask after it.
  refreshServerThreads(cache);
  await quiet();
  for (const end of ends) end();
  expect([...seen]).toEqual(['|abcdef']);
  expect(told()).toEqual([]);
});

test('a chat that moves to where its list hasn’t been read yet stays in the column', async () => {
  for (const id of 'de') change(id, { pinned: true });
  // Of the unpinned chats just `ab` is read. The place of `d` is on the second page, next to `c`,
  // which is why the list ends as `abcd`.
  await Promise.all([show(PINNED), show(CHATS, false)]);
  expect([shown(PINNED), shown(CHATS)]).toEqual(['de', 'ab']);
  setPinned(cache, 'd', false);
  await vi.waitFor(() => expect(pendingEditsOf(cache).moved()).toEqual(['d']), { interval: 1 });
  refreshServerThreads(cache);
  await quiet();
  expect([shown(PINNED), shown(CHATS)]).toEqual(['e', 'abcd']);
});

test('what the server refuses is taken back, with one notice for all chats of an edit', async () => {
  await show(CHATS);
  // `c` is missing from the results on purpose: a chat without an answer counts as failed, and is
  // taken back like the refused ones.
  main.answers.chatPatchThreads = () =>
    success({ results: [...'ab'].map((id) => ({ id, state: 'refused', code: 'not_found' })) });
  const ids = [...'abc'];
  const patched = patchThreads(cache, { ids, patch: { archived: true }, failure: { title: 'Нет' } });
  // Checked before the answer is awaited: the chats have already left the list.
  expect(shown(CHATS)).toBe('def');
  const states = await patched;
  expect([states.get('a'), states.get('c')]).toEqual(['refused', 'failed']);
  expect([shown(CHATS), told(), pending()]).toEqual(['abcdef', ['Нет'], 0]);
});

test('a chat that comes back from the archive is seen at once, also when the server can’t be reached', async () => {
  change('e', { pinned: true });
  await Promise.all([show(PINNED), show(CHATS)]);
  // Archived one by one, so that each has its own notice and its own undo.
  for (const id of 'be') archiveThreads(cache, [id]);
  // The refresh is repeated inside the wait, because an edit stays pending until lists read after
  // its answer show it.
  await vi.waitFor(() => {
    refreshServerThreads(cache, { whole: true });
    expect(pending()).toBe(0);
  });
  expect([shown(PINNED), shown(CHATS)]).toEqual(['', 'acdf']);
  // From now on the server takes nothing, so what is seen after the undo comes from the edits
  // alone.
  main.answers.chatPatchThread = () => success({ state: 'queued' });
  for (const [notice] of vi.mocked(toast).mock.calls) notice.action?.onClick();
  expect([shown(PINNED), shown(CHATS)]).toEqual(['e', 'abcdf']);
});

test('a chat that comes back at once stays in its place while the lists hear of the archive first', async () => {
  await show(CHATS);
  archiveThreads(cache, ['c']);
  await vi.waitFor(() => expect(pendingEditsOf(cache).moved()).toEqual(['c']), { interval: 1 });
  // Replaced once the undo sends its patch; calling it lets the server answer at last.
  let answer = () => {};
  main.answers.chatPatchThread = () =>
    new Promise((resolve) => {
      answer = () => resolve(success({ state: 'applied' }));
    });
  vi.mocked(toast).mock.calls[0]?.[0].action?.onClick();
  const seen = new Set<string>();
  const end = cache.getQueryCache().subscribe(() => void seen.add(shown(CHATS)));
  // An idle cache alone could mean that the refresh hasn't begun. A higher mark shows that a read
  // did start.
  const mark = lastFetchMark();
  refreshServerThreads(cache);
  await vi.waitFor(() => expect([lastFetchMark() > mark, cache.isFetching()]).toEqual([true, 0]), { interval: 1 });
  // Until this line the server lists `abdef`, without `c`, and the lists have read just that.
  change('c', { archived: false });
  answer();
  await vi.waitFor(() => {
    refreshServerThreads(cache);
    expect(pending()).toBe(0);
  });
  end();
  // Although a list without `c` was read meanwhile, the chat was never seen missing.
  expect([...seen]).toEqual(['abcdef']);
});

test('a pinned chat that the server doesn’t know yet comes back from the archive pinned', () => {
  main.answers.chatPatchThread = () => success({ state: 'queued' });
  // No list has been read, so the pin is known from the pending edit alone, and `archiveThreads`
  // has to find it there.
  setPinned(cache, 'new', true);
  archiveThreads(cache, ['new']);
  vi.mocked(toast).mock.calls[0]?.[0].action?.onClick();
  expect(main.received('chatPatchThread').at(-1)).toEqual({ id: 'new', patch: { pinned: true } });
});

test('a late answer to an edit leaves the newer edit of the same chat alone', async () => {
  await Promise.all([show(PINNED), show(CHATS)]);
  // Holds the answers back in the order of the requests, so the test can give them one at a time.
  const answers: (() => void)[] = [];
  main.answers.chatPatchThread = () =>
    new Promise((resolve) => answers.push(() => resolve(success({ state: 'refused', code: 'invalid_request' }))));
  setPinned(cache, 'b', true);
  setPinned(cache, 'b', false);
  answers[0]?.();
  // Lets the callbacks of the resolved promise run before the lists are looked at.
  await new Promise((resolve) => setTimeout(resolve));
  // The refusal belongs to the older edit: no notice, and the newer one is still pending.
  expect([shown(PINNED), shown(CHATS), told(), pending()]).toEqual(['', 'abcdef', [], 1]);
  answers[1]?.();
  await quiet();
  // It is as the person wanted it last.
  expect([shown(PINNED), shown(CHATS), told()]).toEqual(['', 'abcdef', []]);
});

test('an edit that waits for the server is shown until the main process tells what became of it', async () => {
  await Promise.all([show(PINNED), show(CHATS)]);
  main.answers.chatPatchThread = () => success({ state: 'queued' });
  for (const id of 'bcd') setPinned(cache, id, true);
  // A second edit of `c` while the first still waits; the pin must outlive it. With null as
  // `failure`, nothing would be told of it.
  void patchThreads(cache, { ids: ['c'], patch: { read: true }, failure: null });
  hideThread(cache, 'd');
  await new Promise((resolve) => setTimeout(resolve));
  refreshServerThreads(cache, { whole: true });
  await vi.waitFor(() => expect(cache.isFetching()).toBe(0), { interval: 1 });
  expect([shown(PINNED), shown(CHATS)]).toEqual(['bc', 'aef']);

  // The server takes the pin of `b` before the event says so, so the lists read afterwards agree
  // with it.
  change('b', { pinned: true });
  main.push('chatThreadSynced', { threadId: 'b', cause: 'patch' });
  const refused = { code: 'invalid_request', fields: ['pinned'] } as const;
  main.push('chatThreadRefused', { threadId: 'c', ...refused });
  // Somebody who has deleted a chat isn't told that it couldn't be pinned.
  main.push('chatThreadRefused', { threadId: 'd', ...refused });
  // Two refusals are pushed, yet one notice comes, the one for `c`.
  await vi.waitFor(() => expect(told()).toHaveLength(1));
  refreshServerThreads(cache);
  await quiet();
  expect([shown(PINNED), shown(CHATS), told()]).toEqual(['b', 'acef', ['Не удалось закрепить чат']]);
});

test('what was changed before the page was loaded is shown until the server has taken it', async () => {
  // Keyed by chat. `a` is only marked unread, which moves it nowhere, so two of the three changes
  // show in the lists.
  const made = { d: { pinned: true }, b: { archived: true }, a: { read: false } };
  main.answers.chatListThreads = (query) => {
    const { value } = listThreads(query);
    return success({ ...value, waiting: Object.entries(made).map(([id, patch]) => ({ id, patch })) });
  };
  await Promise.all([show(PINNED), show(CHATS)]);
  expect([shown(PINNED), shown(CHATS)]).toEqual(['d', 'acef']);
  // An edit of this page isn't replaced by what waited before it.
  main.answers.chatPatchThread = () => success({ state: 'queued' });
  setPinned(cache, 'd', false);
  // Reading another list brings the waiting pin of `d` once more; the newer unpinning has to win
  // over it.
  await show({ section: 'all' });
  expect([shown(PINNED), shown(CHATS)]).toEqual(['', 'acdef']);

  main.answers.chatListThreads = listThreads;
  change('d', { pinned: false });
  main.push('chatThreadSynced', { threadId: 'd', cause: 'patch' });
  main.push('chatThreadRefused', { threadId: 'b', code: 'invalid_request', fields: ['archived'] });
  main.push('chatThreadRefused', { threadId: 'a', code: 'invalid_request', fields: ['read'] });
  // `a` and `b` are both refused, and a single notice results.
  await vi.waitFor(() => expect(told()).toEqual(['Не удалось изменить чат']));
  refreshServerThreads(cache, { whole: true });
  await quiet();
  expect([shown(PINNED), shown(CHATS)]).toEqual(['', 'abcdef']);
});

test('the chats of a deleted group stand among the others, and return to it when it can’t be deleted', async () => {
  const group = { id: 'g', name: 'Г', color: 'gray', position: 0, created_ms: 0 } as const;
  const GROUP: ThreadListRequest = { section: 'group:g' };
  for (const id of 'bf') change(id, { group_id: 'g' });
  await Promise.all([show(GROUP), show(CHATS)]);
  // Put into the cache by hand, so that the group is known there before it is deleted.
  cache.setQueryData(['thread-groups'], [group]);
  main.answers.chatThreadGroups = () => success([group]);
  main.answers.chatDeleteThreadGroup = () => refusal('server_error');
  const refused = deleteGroup(cache, 'g');
  // Before the refusal arrives, `b` and `f` already stand in their places by age among the
  // ungrouped chats.
  expect(shown(CHATS)).toBe('abcdef');
  await refused;
  expect([shown(GROUP), shown(CHATS), told()]).toEqual(['bf', 'acde', ['Не удалось удалить группу']]);

  main.answers.chatDeleteThreadGroup = () => {
    for (const id of 'bf') change(id, { group_id: null });
    return success(null);
  };
  await deleteGroup(cache, 'g');
  // Looked at twice: right after the answer, and again when the lists have been read anew.
  expect(shown(CHATS)).toBe('abcdef');
  await quiet();
  expect(shown(CHATS)).toBe('abcdef');
});

test('the name of a group that couldn’t be given isn’t written again', async () => {
  let group: ThreadGroupView = { id: 'g', name: 'Г', color: 'gray', position: 0, created_ms: 0 };
  main.answers.chatThreadGroups = () => success([group]);
  // Loads the group, so that the renaming has a cached one to work on.
  await cache.fetchQuery(threadGroupsQuery);
  main.answers.chatUpdateThreadGroup = () => refusal('unreachable');
  renameGroup(cache, 'g', 'Отчёты');
  await vi.waitFor(() => expect(told()).toEqual(['Нет связи с сервером']));
  main.answers.chatUpdateThreadGroup = ({ patch }) => {
    group = { ...group, ...(patch as Partial<ThreadGroupView>) };
    return success(group);
  };
  // The action of the notice sends the same name again; the server takes it this time.
  vi.mocked(toast).mock.calls[0]?.[0].action?.onClick();
  await vi.waitFor(() => expect(group.name).toBe('Отчёты'));
  await quiet();
  expect(cachedGroups(cache)).toEqual([group]);
});

test('a group that is moved twice never jumps back, whichever list is read meanwhile', async () => {
  let ids = [...'abc'];
  const served = () => ids.map((id, position) => ({ id, name: id, color: 'gray', position, created_ms: 0 }) as const);
  main.answers.chatThreadGroups = () => success(served());
  const answers: (() => void)[] = [];
  main.answers.chatReorderThreadGroups = ({ ids: order }) =>
    new Promise((resolve) =>
      answers.push(() => {
        // The fake server's order changes when it answers, not when it is asked, so reads in
        // between still give the older order.
        ids = [...order];
        resolve(success(served()));
      }),
    );
  await cache.fetchQuery(threadGroupsQuery);
  const seen: string[] = [];
  const end = cache.getQueryCache().subscribe(() => {
    const order = cachedGroups(cache).map(({ id }) => id);
    // Repeats are dropped, so `seen` holds one entry for each change of order.
    if (seen.at(-1) !== order.join('')) seen.push(order.join(''));
  });
  // Two steps up, abc → acb → cab, both asked for before any answer.
  shiftGroupBy(cache, 'c', -1);
  shiftGroupBy(cache, 'c', -1);
  // The empty function comes first so that the list is read once while the server still has `abc`;
  // then it is read after each answer.
  for (const answer of [() => {}, ...answers]) {
    answer();
    await cache.fetchQuery(threadGroupsQuery);
  }
  await quiet();
  end();
  expect(seen).toEqual(['cab']);
});

test('a chat that is archived twice is pinned again when it comes back', async () => {
  change('e', { pinned: true });
  await Promise.all([show(PINNED), show(CHATS)]);
  archiveThreads(cache, ['e']);
  // The chat is in the archive by now, so this call has nothing to do and shows no notice. The
  // undo of the first one still knows of the pin.
  archiveThreads(cache, ['e']);
  expect(told()).toEqual(['Чат в архиве']);
  vi.mocked(toast).mock.calls[0]?.[0].action?.onClick();
  await vi.waitFor(() => expect(chats.find(({ id }) => id === 'e')).toMatchObject({ pinned_at: 1 }));
});

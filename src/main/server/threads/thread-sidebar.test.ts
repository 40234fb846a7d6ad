/*
 * Drives a ThreadSidebar against a test box, with a real patch queue, ledger, lanes, reader and
 * writer in between. openSidebar wires them together and hands back the parts, so that a test can
 * change the ledger or the pending deletions behind the sidebar and look at the requests the box
 * received. One ledger is both the queue's store of waiting edits and the presence that queue and
 * sidebar consult. Outcomes are compared as result values, { ok, value } or { ok, reason }.
 */
import { expect, test } from 'vitest';
import { threadListQuerySchema } from '../../../contract/threads.ts';
import { createLanes } from '../../../shared/lanes.ts';
import { startTestBox } from '../test-box.ts';
import { createTestLog } from '../test-log.ts';
import { boxThreadsReader, boxThreadWriter } from './box-threads.ts';
import { mirrorChats } from './test-chats.ts';
import { ThreadLedgerStore } from './thread-ledger-store.ts';
import { ThreadPatchQueue } from './thread-patch-queue.ts';
import { ThreadSidebar } from './thread-sidebar.ts';

const ok = (value: unknown) => ({ ok: true, value });
const refused = (reason: string) => ({ ok: false, reason });

async function openSidebar(mirrored: readonly string[] = []) {
  const { box, signIn } = await startTestBox();
  const access = await signIn();
  await mirrorChats(access, mirrored);
  const { logger, lines } = createTestLog();
  const ledger = new ThreadLedgerStore('/nowhere/thread-ledger.json', logger);
  // Without this the queue would not count the mirrored chats as held by the server: patchMany
  // sends together just those chats that presence has.
  for (const id of mirrored) ledger.confirm(id);
  const writer = boxThreadWriter(access);
  const reader = boxThreadsReader(access, logger);
  const deletions = ['deleted-here'];
  const queue = new ThreadPatchQueue({
    ledger,
    presence: ledger,
    lane: createLanes(),
    sender: writer,
    // An edit of 'new' finds its chat on the device and not in presence, so the queue answers
    // 'queued' and sends nothing. Any other unknown id counts as the server's to judge.
    localThreads: async () => new Set(['new']),
    onApplied() {},
    onRefused() {},
    logger,
  });
  const sidebar = new ThreadSidebar({
    reader,
    writer,
    queue,
    presence: ledger,
    pendingDeletions: { list: () => [...deletions] },
    logger,
  });
  // Leaves out the requests of the setup, one for each mirrored chat and one more: with three
  // chats, the first four.
  const asked = () => box.requests().slice(mirrored.length + 1);
  return { access, box, sidebar, reader, asked, deletions, ledger, lines };
}

test('a page of chats comes with what only this device knows of them', async () => {
  const { sidebar, asked, ledger } = await openSidebar(['a', 'b', 'c']);
  // The two deletions come from different places: 'deleted-here' from the pending ones,
  // 'deleted-there' from the ledger. The page has to join them.
  ledger.noteDeleted('deleted-there');
  expect(await sidebar.patchThread({ id: 'new', patch: { pinned: true } })).toEqual(ok({ state: 'queued' }));
  // Both chats are held, so they go together in one bulk request. This has to be answered before
  // the listing below, which relies on 'a' and 'b' being archived.
  expect(await sidebar.patchThreads({ ids: ['a', 'b'], archived: true })).toMatchObject({
    value: { results: [{ id: 'a', state: 'applied' }, { id: 'b' }] },
  });
  // 'a' and 'b' drop out of the items because a listing without a query asks for archived=false,
  // yet they stay in onServer, which doesn't depend on the filter.
  const page = await sidebar.listThreads();
  expect(page).toMatchObject({
    value: {
      items: [{ id: 'c', archived_at: null }],
      next_cursor: null,
      onServer: ['a', 'b', 'c'],
      deleting: ['deleted-here', 'deleted-there'],
      parked: ['new'],
      waiting: [{ id: 'new', patch: { pinned: true } }],
    },
  });
  expect(asked().at(-1)?.path).toBe('/v1/threads?limit=50&section=all&sort=last_turn&dir=desc&archived=false');

  // Query values may come as strings, and the search text is trimmed: '  Chat b ' goes out as
  // q=Chat+b.
  const found = await sidebar.listThreads({ q: '  Chat b ', archived: 'all', include_deleted: 'true', limit: '7' });
  expect(found).toMatchObject({ value: { items: [{ id: 'b' }] } });
  expect(asked().at(-1)?.path).toMatch(/\?limit=7&.*&archived=all&q=Chat\+b$/);
  expect(await sidebar.probeThread('a')).toMatchObject({ value: { id: 'a' } });
});

test('a chat that can’t be read keeps nobody from the others, nor does an end of page that the server has forgotten', async () => {
  const { sidebar, box, reader, lines } = await openSidebar(['a', 'b']);
  const page = await reader.list(threadListQuerySchema.parse({}));
  const [one, other] = page.ok ? page.value.items : [];
  // A text where a number belongs spoils the first chat; the second stays as the server gave it.
  const items = [{ ...one, updated_ms: 'today' }, other];
  box.fail('GET /v1/threads', { status: 200, body: { items, next_cursor: null } }, 2);
  for (let times = 0; times < 2; times += 1) {
    expect(await sidebar.listThreads()).toMatchObject({ value: { items: [{ id: other?.id }] } });
  }
  // The spoilt chat was met in both rounds but is logged once, so repeated listings don't fill the
  // log.
  expect(lines.filter((line) => line.includes(String(one?.id)))).toHaveLength(1);
  expect(await sidebar.listThreads({ cursor: '?' })).toEqual(refused('invalid_cursor'));
});

test('a chat whose deletion goes through while the server is asked does not come back', async () => {
  const { sidebar, deletions, ledger } = await openSidebar(['a']);
  deletions.push('a');
  // Not awaited on purpose: the lines below run while the listing is under way. 'a' moves from the
  // pending deletions to the ledger's deleted chats, and 'b' becomes pending.
  const page = sidebar.listThreads();
  deletions.pop();
  ledger.noteDeleted('a');
  deletions.push('b');
  // The box still lists 'a', so deleting must name it. That 'b' is there too shows that the
  // pending deletions are read after the call has begun.
  expect(await page).toMatchObject({
    value: { items: [{ id: 'a' }], deleting: ['deleted-here', 'b', 'a'] },
  });
});

test('groups of chats are made, changed, put in order and deleted', async () => {
  const { sidebar } = await openSidebar();
  const created = [
    await sidebar.createGroup({ name: ' Отчёты ', color: 'red' }),
    await sidebar.createGroup({ name: 'Планы', color: 'gray' }),
  ];
  const [reports, plans] = created.map((group) => (group.ok ? group.value.id : ''));
  // The patch names just the colour, so the name must survive, without the spaces it was created
  // with.
  expect(await sidebar.updateGroup({ id: reports!, patch: { color: 'blue' } })).toMatchObject({
    value: { name: 'Отчёты', color: 'blue' },
  });
  expect(await sidebar.reorderGroups({ ids: [plans!, reports!] })).toMatchObject({ ok: true });
  // Arrays must match in length as well, so this also shows that no further group exists, and the
  // same check at the end shows that the deleted one is gone.
  expect(await sidebar.groups()).toMatchObject({ value: [{ id: plans }, { id: reports }] });
  expect(await sidebar.deleteGroup(plans!)).toEqual(ok(null));
  expect(await sidebar.deleteGroup(plans!)).toEqual(refused('not_found'));
  expect(await sidebar.groups()).toMatchObject({ value: [{ id: reports }] });
});

test('words are found in the messages of the chats', async () => {
  const { sidebar, reader } = await openSidebar(['a', 'b']);
  // Two chats hold matching messages and the limit is 1, so a cursor for the rest has to come
  // along.
  expect(await sidebar.searchTranscripts({ q: 'words', limit: 1 })).toMatchObject({
    value: { items: [{ role: 'user' }], next_cursor: expect.any(String) },
  });
  expect(await sidebar.searchTranscripts({ q: 'words', limit: 1, cursor: '?' })).toEqual(refused('invalid_cursor'));
  expect(await reader.messages('b')).toMatchObject({
    value: [{ info: { id: 'b-1' }, parts: [{ text: 'Words of b' }] }],
  });
});

test('what the window sends is checked before the server is asked', async () => {
  const { sidebar, reader, asked } = await openSidebar();
  // Inputs of the wrong shape are refused as invalid. '.' and '..' are well-formed ids but refused
  // as not_found: as a segment of a URL path they would be resolved away, and the request would
  // reach another route.
  const refusals: [operation: keyof ThreadSidebar & string, input: unknown, reason: string][] = [
    ['listThreads', { limit: 201 }, 'invalid_query'],
    ['listThreads', { section: 'group:' }, 'invalid_query'],
    ['probeThread', '', 'invalid_request'],
    ['probeThread', '..', 'not_found'],
    ['patchThread', { id: 'a', patch: {} }, 'invalid_request'],
    ['patchThread', { id: 'a', patch: { pinned: true, archived: true } }, 'invalid_request'],
    ['patchThreads', { ids: ['a', 'a'], read: true }, 'invalid_request'],
    ['patchThreads', { ids: [], read: true }, 'invalid_request'],
    ['createGroup', { name: 'x', color: 'red', position: 1 }, 'invalid_request'],
    ['updateGroup', { id: 'g', patch: {} }, 'invalid_request'],
    ['updateGroup', { id: '.', patch: { name: 'x' } }, 'not_found'],
    ['reorderGroups', { ids: [] }, 'invalid_request'],
    ['deleteGroup', '..', 'not_found'],
    ['deleteGroup', null, 'invalid_request'],
    ['searchTranscripts', { q: ' ' }, 'invalid_request'],
  ];
  for (const [operation, input, reason] of refusals) {
    // The second argument names the failing row, as the rows share this one assertion.
    expect(await sidebar[operation](input), `${operation} ${JSON.stringify(input)}`).toEqual(refused(reason));
  }
  // Unlike the other operations, an edit of an impossible id is a successful call whose outcome is
  // a refusal.
  expect(await sidebar.patchThread({ id: '..', patch: { read: true } })).toEqual(
    ok({ state: 'refused', code: 'not_found' }),
  );
  // A lone surrogate can't be encoded for a URL; encodeURIComponent throws on it. The reader has
  // to answer with a refusal instead.
  expect(await reader.messages('\ud800')).toEqual(refused('not_found'));
  // Checked once at the end, this covers each call above: none of them reached the box.
  expect(asked()).toEqual([]);
});

test('answers that are no success are told by their reason', async () => {
  const { access, box, sidebar } = await openSidebar();
  const group = { name: 'x', color: 'red' } as const;
  // The same status can mean different things: a 404 is not_found just when its body says so, and
  // unavailable for the search; a 401 is no_session for the groups but server_error for a single
  // chat. Each call is a function so that it starts after its failure is in place.
  const cases: [route: string, answer: Parameters<typeof box.fail>[1], call: () => unknown, reason: string][] = [
    ['GET /v1/threads/{id}', { status: 404 }, () => sidebar.probeThread('a'), 'server_error'],
    [
      'GET /v1/threads/{id}',
      { status: 404, body: { error: 'not_found' } },
      () => sidebar.probeThread('a'),
      'not_found',
    ],
    ['GET /v1/threads/{id}', { status: 401 }, () => sidebar.probeThread('a'), 'server_error'],
    ['GET /v1/threads', 'malformed', () => sidebar.listThreads(), 'server_error'],
    ['GET /v1/threads', 'break', () => sidebar.listThreads(), 'unreachable'],
    ['GET /v1/thread-groups', 'empty', () => sidebar.groups(), 'server_error'],
    ['GET /v1/thread-groups', { status: 401 }, () => sidebar.groups(), 'no_session'],
    ['GET /v1/thread-groups', { status: 302, headers: { location: '/' } }, () => sidebar.groups(), 'unreachable'],
    ['POST /v1/thread-groups', { status: 409 }, () => sidebar.createGroup(group), 'group_limit_reached'],
    ['POST /v1/thread-groups', { status: 200 }, () => sidebar.createGroup(group), 'server_error'],
    [
      'GET /v1/transcript-search',
      { status: 404 },
      () => sidebar.searchTranscripts({ q: 'x', limit: 1 }),
      'unavailable',
    ],
  ];
  for (const [route, answer, call, reason] of cases) {
    const mend = box.fail(route, answer);
    expect(await call(), `${route} ${JSON.stringify(answer)}`).toEqual(refused(reason));
    // Several rows share a route, so a failure left standing could answer for the next one.
    mend();
  }
  access.signOut();
  expect(await sidebar.listThreads()).toEqual(refused('no_session'));
  expect(await sidebar.groups()).toEqual(refused('no_session'));
});

/*
 * Drives the patch queue against a running test server, with a real ledger file and real lanes. A
 * test makes edits, has the server fail, delay or refuse some of them, and then compares what the
 * caller was told, which notices went out, which requests the server saw and what state the chat
 * ended in. Calling start again opens a new queue on the same ledger file, which serves both as a
 * restart and as a way to use other dependencies. Where a test must show that nothing more is
 * sent, it passes through the chat's lane first.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { ThreadPatch } from '../../../contract/threads.ts';
import { createLanes } from '../../../shared/lanes.ts';
import { startTestBox } from '../test-box.ts';
import { createTestLog } from '../test-log.ts';
import { boxThreadsReader, boxThreadWriter } from './box-threads.ts';
import { mirrorChats } from './test-chats.ts';
import { ThreadLedgerStore } from './thread-ledger-store.ts';
import { ThreadPatchQueue, type ThreadPatchQueueDeps } from './thread-patch-queue.ts';

const APPLIED = { state: 'applied' };
const QUEUED = { state: 'queued' };
const refused = (code: string) => ({ state: 'refused', code });

/** The server holds the given chats, and this device knows it. */
async function openWorld(mirrored: readonly string[] = []) {
  const { box, signIn } = await startTestBox();
  const access = await signIn();
  const file = join(mkdtempSync(join(tmpdir(), 'queue-')), 'thread-ledger.json');
  const { logger, lines } = createTestLog();
  const reader = boxThreadsReader(access, logger);
  const notices: unknown[] = [];
  // Shared by the queues of one world, unless a test passes its own: work on one chat runs in turn
  // across them, and a test can wait for it or block it through the same lanes.
  const lane = createLanes();

  const start = (deps: Partial<ThreadPatchQueueDeps> = {}) => {
    // Read anew from the file, so the queue knows what was on the disk and nothing that another
    // ledger holds only in memory.
    const ledger = new ThreadLedgerStore(file, logger);
    const queue = new ThreadPatchQueue({
      ledger,
      presence: ledger,
      lane,
      sender: boxThreadWriter(access),
      localThreads: async () => new Set(),
      onApplied: (id) => notices.push([id, 'applied']),
      // The fields in this notice are those that the window should take back.
      onRefused: (id, code, fields) => notices.push([id, code, fields]),
      logger,
      ...deps,
      timing: { fastReplyMs: 15_000, drainBaseMs: 20, drainMaxMs: 20, localCacheMs: 60_000, ...deps.timing },
    });
    return { ledger, queue };
  };
  const first = start();
  const mirror = async (ids: readonly string[]) => {
    await mirrorChats(access, ids);
    for (const id of ids) first.ledger.confirm(id);
    // Writes now, without waiting for the microtask, so that a queue started right afterwards
    // finds these chats in its own ledger.
    first.ledger.flush();
  };
  await mirror(mirrored);

  return {
    ...first,
    access,
    box,
    lane,
    lines,
    notices,
    start,
    mirror,
    /** The second edit of chat "a" is made while the first one's request is out. */
    async twoEdits(first: ThreadPatch, second: ThreadPatch, deps: Partial<ThreadPatchQueueDeps> = {}) {
      const writer = boxThreadWriter(access);
      let answer: Promise<unknown> | undefined;
      const { queue } = start({
        ...deps,
        sender: {
          ...writer,
          patch(id, patch) {
            // Runs inside the first request, before it is passed on, so the second edit can't be
            // merged into it. The assignment happens once: when the second edit is sent through
            // this same sender, no third one is made.
            answer ??= queue.patch('a', second);
            return writer.patch(id, patch);
          },
        },
      });
      // The order matters: "answer" is set only while the first edit is being sent, so it is read
      // after that edit has its outcome.
      return [await queue.patch('a', first), await answer];
    },
    /** Keeps the chat's lane busy until the returned function is called. */
    occupy(id: string) {
      let end = () => {};
      // The executor runs at once, so the function returned below already ends the task.
      const ended = new Promise<void>((resolve) => (end = resolve));
      void lane(id, () => ended);
      return end;
    },
    /** What the server was asked to change: a chat's own edits, and those of many. */
    edits: () =>
      box
        .requests()
        .filter(({ method }) => method === 'PATCH')
        .map(({ path, body }) => [path.replace('/v1/threads', ''), body]),
    async stateOf(id: string) {
      const read = await reader.thread(id);
      if (!read.ok) return read.reason;
      const { pinned_at, archived_at, group_id, unread } = read.value;
      return { pinned: pinned_at !== null, archived: archived_at !== null, group_id, unread };
    },
  };
}

test('edits made without a connection arrive as one request after a restart', async () => {
  const world = await openWorld(['a']);
  const mend = world.box.fail('PATCH /v1/threads/{id}', 'break');
  expect(await world.queue.patch('a', { pinned: true })).toEqual(QUEUED);
  expect(await world.queue.patch('a', { read: false })).toEqual(QUEUED);
  expect(await world.queue.patch('a', { archived: true })).toEqual(QUEUED);
  // The first queue must stop, or it could send the edits itself once the connection is back.
  world.queue.dispose();
  mend();
  // The failed tries were recorded as requests too; what follows looks only at those made after
  // the restart.
  const before = world.edits().length;

  const { queue, ledger } = world.start();
  queue.drain();
  await vi.waitFor(() => expect(world.notices).toEqual([['a', 'applied']]));
  // Archiving ended the pin that was set before it, so the merged edit no longer speaks of
  // "pinned".
  expect(world.edits().slice(before)).toEqual([['/a', { read: false, archived: true }]]);
  expect(await world.stateOf('a')).toEqual({ pinned: false, archived: true, group_id: null, unread: true });
  expect(ledger.pending()).toEqual([]);
});

test('an edit of a new chat waits for the first checkpoint', async () => {
  const world = await openWorld();
  const onDevice = new Set(['new']);
  // A copy for each call: adding "newer" later must not change an answer that the queue already
  // has.
  const localThreads = vi.fn(async () => new Set(onDevice));
  const { queue, ledger } = world.start({ localThreads });
  expect(await queue.patch('new', { pinned: true })).toEqual(QUEUED);
  onDevice.add('newer');
  expect(await queue.patch('newer', { read: true })).toEqual(QUEUED);
  expect(queue.parked()).toEqual(['new', 'newer']);
  // From here on the calls are counted afresh: parked edits wait for a checkpoint, and a drain
  // must not ask the engine about them again.
  localThreads.mockClear();
  queue.drain();
  // Passing through the lane lets any work that the drain put there finish, so the checks below
  // don't simply come too early.
  await world.lane('newer', async () => {});
  expect(localThreads).toHaveBeenCalledTimes(0);
  expect(world.edits()).toEqual([]);

  await mirrorChats(world.access, ['new']);
  ledger.confirm('new');
  queue.release('new');
  await vi.waitFor(() => expect(world.notices).toEqual([['new', 'applied']]));
  // With no checkpoint to come, the waiting edit is given up, and its fields go into the notice.
  queue.abandon('newer');
  expect(world.notices.at(-1)).toEqual(['newer', 'not_found', ['read']]);
  expect(ledger.pending()).toEqual([]);
});

test('a chat of which the server tells while the engine is asked does not wait for a checkpoint', async () => {
  const world = await openWorld();
  await mirrorChats(world.access, ['a']);
  let answer = (_: ReadonlySet<string>) => {};
  const localThreads = () => new Promise<ReadonlySet<string>>((resolve) => (answer = resolve));
  const { queue, ledger } = world.start({ localThreads });
  const outcome = queue.patch('a', { pinned: true });
  // Gives the queue time to put its question to the engine, so that the server's list arrives
  // while the answer is still open.
  await new Promise(setImmediate);
  ledger.replaceAll(['a'], ledger.mark());
  queue.drain();
  // The engine says that the chat is on this device, which would park the edit if the queue relied
  // on what it knew before asking. The ledger has the chat by now, so the edit is sent.
  answer(new Set(['a']));
  expect(await outcome).toEqual(APPLIED);
});

test('an edit that the engine could not place is tried again', async () => {
  const world = await openWorld();
  // The first question fails and says nothing of where the chat is, so the edit is kept. The next
  // one finds it neither here nor on the server, and then it is refused.
  const localThreads = vi.fn(async () => new Set<string>()).mockRejectedValueOnce(new Error('engine is down'));
  const { queue } = world.start({ localThreads });
  expect(await queue.patch('elsewhere', { read: true })).toEqual(QUEUED);
  await vi.waitFor(() => expect(world.notices).toEqual([['elsewhere', 'not_found', ['read']]]));
});

test('many chats that the server holds are one request; new and temporary ones go their own way', async () => {
  const world = await openWorld(['a', 'b', 'c']);
  const { queue } = world.start({
    isTemporary: (id) => id === 'secret',
    localThreads: async () => new Set(['new']),
  });
  // The temporary chat's answer comes first, and the others follow in the order asked. The id ".."
  // is refused without appearing in a request.
  expect(await queue.patchMany(['a', 'new', 'b', 'secret', 'c', '..'], { archived: true })).toEqual([
    { id: 'secret', ...refused('not_found') },
    { id: 'a', ...APPLIED },
    { id: 'new', ...QUEUED },
    { id: 'b', ...APPLIED },
    { id: 'c', ...APPLIED },
    { id: '..', ...refused('not_found') },
  ]);
  expect(world.edits()).toEqual([['', { ids: ['a', 'b', 'c'], archived: true }]]);
  expect(await queue.patchMany(['a', 'secret'], { archived: false })).toHaveLength(2);
  // With the temporary chat set aside one is left, and it goes to its own path instead of the bulk
  // one.
  expect(world.edits().at(-1)).toEqual(['/a', { archived: false }]);
});

test('an edit of more chats than one request takes outlives the program, and each part has its own answer', async () => {
  const ids = Array.from({ length: 250 }, (_, index) => `chat-${index}`);
  const world = await openWorld(ids);
  // A request that never gets an answer is how the program looks when it is killed halfway.
  const killed = world.start({ sender: { ...boxThreadWriter(world.access), patchMany: () => new Promise(() => {}) } });
  void killed.queue.patchMany(ids, { archived: true });
  // Lets the ledger's microtask write the edits before the second queue reads the file.
  await new Promise(setImmediate);

  // Lanes of its own, as a new process would have: the killed queue's request never ends, and nor
  // would a wait for lanes that it holds.
  const { queue } = world.start({ lane: createLanes() });
  expect(queue.waiting()).toHaveLength(250);
  world.box.fail('PATCH /v1/threads', { status: 400 }, 1);
  const states = (await queue.patchMany(ids, { archived: true })).map(({ state }) => state);
  // One failure was set up and 200 chats are refused by it, so the 250 went out as parts of 200
  // and 50, and the second part wasn't touched by the first one's refusal.
  expect(['refused', 'applied'].map((state) => states.filter((one) => one === state).length)).toEqual([200, 50]);
  expect(queue.waiting()).toEqual([]);
});

test('one busy chat does not hold up an edit of many', async () => {
  const world = await openWorld(['a', 'b', 'busy']);
  // How long the edit waits for a busy lane before it goes on without that chat.
  const { queue } = world.start({ timing: { laneWaitMs: 20 } });
  const endCheckpoint = world.occupy('busy');
  const outcomes = queue.patchMany(['a', 'b', 'busy'], { read: true });
  await vi.waitFor(() => expect(world.notices).toHaveLength(2));
  // The lane of "a" is free again while "busy" is still occupied; a batch that kept its lanes to
  // the end would block here.
  await world.lane('a', async () => {});
  endCheckpoint();
  expect((await outcomes).map(({ state }) => state)).toEqual(['applied', 'applied', 'applied']);
  // The chat that was left out gets its edit by a request of its own once its lane is free.
  expect(world.edits()).toEqual([
    ['', { ids: ['a', 'b'], read: true }],
    ['/busy', { read: true }],
  ]);
});

test('an edit of many undoes nothing that a chat was given before or after it', async () => {
  const world = await openWorld(['a', 'b', 'moved', 'unpinned']);
  const groupAnswer = await boxThreadWriter(world.access).send({
    method: 'POST',
    path: '/v1/thread-groups',
    json: { name: 'Отчёты', color: 'red' },
  });
  const { id: group_id } = (groupAnswer as { body: { id: string } }).body;
  const mend = world.box.fail('PATCH /v1/threads/{id}', { status: 503 });
  // Retries are a minute apart, so the failed move is still waiting when the pins are made, and no
  // drain sends it in between.
  const { queue } = world.start({ timing: { drainBaseMs: 60_000, drainMaxMs: 60_000 } });
  await queue.patch('moved', { group_id });
  mend();

  // The last edit is sent before the lanes are free for all.
  const endCheckpoint = world.occupy('unpinned');
  // The lane is occupied, so this edit waits there, and the two after it are merged in: read false
  // with pinned true, then pinned false, gives read false and pinned false.
  const earlier = queue.patch('unpinned', { read: false });
  const pins = queue.patchMany(['a', 'b', 'moved', 'unpinned'], { pinned: true });
  const later = queue.patch('unpinned', { pinned: false });
  endCheckpoint();
  await Promise.all([earlier, later]);
  // The pin of "unpinned" was overtaken before it was sent, and yet whoever asked for it hears
  // "applied": the request that covered it went through.
  expect(new Set((await pins).map(({ state }) => state))).toEqual(new Set(['applied']));
  expect(await world.stateOf('a')).toMatchObject({ pinned: true });
  // The pin joined the waiting move instead of replacing it, so the group has survived.
  expect(await world.stateOf('moved')).toMatchObject({ pinned: true, group_id });
  expect(await world.stateOf('unpinned')).toMatchObject({ pinned: false, unread: true });
});

test('an edit made while an earlier one fails waits with it', async () => {
  const world = await openWorld(['a']);
  world.box.fail('PATCH /v1/threads/{id}', { status: 503 });
  const timing = { drainBaseMs: 60_000, drainMaxMs: 60_000 };
  expect(await world.twoEdits({ pinned: true }, { read: true }, { timing })).toEqual([QUEUED, QUEUED]);
  // Once the lane is free, a second request would have been recorded if the later edit had been
  // sent right after the failure.
  await world.lane('a', async () => {});
  expect(world.edits()).toHaveLength(1);
});

test('a chat that an answer for many leaves out is sent again', async () => {
  const world = await openWorld(['a', 'b']);
  // This device believes that the server holds the chat, though it was never mirrored, so its edit
  // goes out with the others.
  world.ledger.confirm('gone');
  // Used for one answer, and it names a single chat of the three. Silence about "a" and "b" isn't
  // taken as success.
  world.box.fail('PATCH /v1/threads', { status: 200, body: { results: [{ id: 'gone', outcome: 'not_found' }] } }, 1);
  expect(await world.queue.patchMany(['a', 'b', 'gone'], { read: true })).toEqual([
    { id: 'a', ...QUEUED },
    { id: 'b', ...QUEUED },
    { id: 'gone', ...refused('not_found') },
  ]);
  // The first notice is the refusal of "gone". The other two are sorted because their order isn't
  // part of what is tested.
  await vi.waitFor(() =>
    expect(world.notices.slice(1).sort()).toEqual([
      ['a', 'applied'],
      ['b', 'applied'],
    ]),
  );
});

test('a missing group is refused alone, and whoever asked for it hears so', async () => {
  const world = await openWorld(['a']);
  const answers = [
    world.queue.patch('a', { pinned: true, group_id: 'no-such-group' }),
    world.queue.patch('a', { read: false }),
  ];
  // Both edits were merged. The first asker hears of the refusal although its pin went through,
  // because one of its fields was refused; the second had nothing to do with the group.
  expect(await Promise.all(answers)).toEqual([refused('group_not_found'), APPLIED]);
  expect(world.notices).toEqual([
    ['a', 'group_not_found', ['group_id']],
    ['a', 'applied'],
  ]);
  // The pin and the unread mark were applied without the missing group.
  expect(await world.stateOf('a')).toMatchObject({ pinned: true, group_id: null, unread: true });
});

test('whoever made an edit that a later one ended hears that the later one was refused', async () => {
  const world = await openWorld(['a']);
  world.box.fail('PATCH /v1/threads/{id}', { status: 404 }, 1);
  const answers = [world.queue.patch('a', { pinned: true }), world.queue.patch('a', { archived: true })];
  // The pin was never sent, having been ended by the archiving, so its asker shares the answer to
  // the edit that took its place.
  expect(await Promise.all(answers)).toEqual([refused('not_found'), refused('not_found')]);
  expect(world.edits()).toEqual([['/a', { archived: true }]]);
});

test.each<[answer: { status: number; body?: unknown }, code: string]>([
  // Without a group in the edit, the whole edit is refused: otherwise it would be sent for ever.
  [{ status: 422, body: { error: 'group_not_found' } }, 'group_not_found'],
  [{ status: 404 }, 'not_found'],
  [{ status: 400, body: { error: 'invalid_cursor' } }, 'invalid_cursor'],
  [{ status: 400, body: { error: 'broken' } }, 'invalid_request'],
  [{ status: 410 }, 'thread_deleted'],
  [{ status: 204 }, 'invalid_request'],
])('an answer %j refuses the edit for good', async (answer, code) => {
  const world = await openWorld(['a']);
  world.box.fail('PATCH /v1/threads/{id}', answer);
  expect(await world.queue.patch('a', { pinned: true })).toEqual(refused(code));
  expect(world.notices).toEqual([['a', code, ['pinned']]]);
  expect(world.ledger.pending()).toEqual([]);
  // A retry would have to pass through this lane, so the count below shows that the refused edit
  // isn't sent a second time.
  await world.lane('a', async () => {});
  expect(world.edits()).toHaveLength(1);
});

test.each([401, 408, 425, 429, 500, 503, 200])('an answer %i without a record keeps the edit', async (status) => {
  const world = await openWorld(['a']);
  // Two tries fail and the third gets through, which is why the 401 case logs exactly two warnings
  // and the others none.
  world.box.fail('PATCH /v1/threads/{id}', { status }, 2);
  expect(await world.queue.patch('a', { pinned: true })).toEqual(QUEUED);
  await vi.waitFor(() => expect(world.notices).toEqual([['a', 'applied']]));
  expect(world.lines).toEqual(status === 401 ? Array(2).fill('Thread edit of a got 401; kept until signed in') : []);
});

test('a slow server answers by notice', async () => {
  const world = await openWorld(['a']);
  world.box.fail('PATCH /v1/threads/{id}', { delayMs: 100 });
  // The caller waits 20 ms and the server takes 100, so "queued" is the answer and the result
  // comes as a notice.
  const { queue } = world.start({ timing: { fastReplyMs: 20 } });
  expect(await queue.patch('a', { pinned: true })).toEqual(QUEUED);
  await vi.waitFor(() => expect(world.notices).toEqual([['a', 'applied']]));
});

test('an edit made while an earlier one is out goes after it, and each has its own answer', async () => {
  const world = await openWorld(['a']);
  world.box.fail('PATCH /v1/threads/{id}', { status: 404 }, 1);
  // The first edit's refusal doesn't take the second one with it: that one was made later, and is
  // sent and answered by itself.
  expect(await world.twoEdits({ pinned: true }, { pinned: false })).toEqual([refused('not_found'), APPLIED]);
  expect(world.edits()).toEqual([
    ['/a', { pinned: true }],
    ['/a', { pinned: false }],
  ]);
  // The window takes back what is refused: the later edit isn't.
  expect(world.notices).toEqual([
    ['a', 'not_found', []],
    ['a', 'applied'],
  ]);
});

test('a chat is told to be up to date once nothing of it waits', async () => {
  const world = await openWorld(['a']);
  expect(await world.twoEdits({ pinned: true }, { pinned: false })).toEqual([APPLIED, APPLIED]);
  // Two edits were applied but one notice went out: after the first answer the second edit still
  // waited, so the chat wasn't up to date yet.
  expect(world.notices).toEqual([['a', 'applied']]);
});

test('a chat deleted on another device loses its edits; a later one is refused by the server', async () => {
  const world = await openWorld(['a']);
  world.box.fail('PATCH /v1/threads/{id}', 'break', 1);
  const { queue, ledger } = world.start({
    // The chat is still on this device. An edit of a local chat that the server doesn't hold would
    // normally be parked, but a deleted one has no checkpoint to wait for and must reach the
    // server to be refused.
    localThreads: async () => new Set(['a']),
    timing: { drainBaseMs: 60_000, drainMaxMs: 60_000 },
  });
  await queue.patch('a', { pinned: true });
  // The queue goes first: noteDeleted removes the waiting edit from the ledger, and the notice
  // needs its fields.
  queue.forgetDeleted('a');
  ledger.noteDeleted('a');
  expect(world.notices).toEqual([['a', 'thread_deleted', ['pinned']]]);
  world.box.fail('PATCH /v1/threads/{id}', { status: 410 });
  expect(await queue.patch('a', { read: true })).toEqual(refused('thread_deleted'));
});

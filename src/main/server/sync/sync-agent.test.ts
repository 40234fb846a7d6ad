/*
 * Drives the sync agent against a test server over HTTP and checks what arrives there. One helper
 * starts the server and reads back its chats and the requests it got; another sets up a device
 * whose chats live in a map and whose files live in a temporary folder. Starting an agent again on
 * the same device stands for a restart of the application. A test usually records a chat, tells of
 * an engine event or reconciles, waits for the chat's lane, and compares the checkpoints sent.
 */
import { mkdirSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { CheckpointEnvelope } from '../../../contract/checkpoint.ts';
import { threadMessagesViewSchema } from '../../../contract/threads.ts';
import type { BoxAccess } from '../box-fetch.ts';
import { startTestBox } from '../test-box.ts';
import { createTestLog } from '../test-log.ts';
import { ThreadLedgerStore } from '../threads/thread-ledger-store.ts';
import { boxMirrorReader } from './box-mirror-reader.ts';
import { boxCheckpointPoster } from './checkpoint-delivery.ts';
import type { EngineThread } from './engine-thread.ts';
import { PendingDeletionsStore } from './pending-deletions-store.ts';
import { SyncAgent, type SyncAgentDeps } from './sync-agent.ts';
import { type RecordedChat, recordedChat } from './test-recorded-chat.ts';
import { TooLargeMessages } from './too-large-messages.ts';

const CHECKPOINT = 'POST /v1/ingest/checkpoint';
const PICTURE = 'data:image/png;base64,iVBORw0KGgo=';
/**
 * Ten minutes, so that no retry timed by these falls within a test. The test of the agent's own
 * retries sets a few milliseconds instead.
 */
const NEVER = { drainBaseMs: 600_000, drainMaxMs: 600_000 };

/** One installation: its engine's chats and its files stay when its agent is started anew. */
function install(access: BoxAccess, deviceId = 'laptop') {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-sync-'));
  const chatsRoot = join(folder, 'engine', 'chats');
  mkdirSync(join(chatsRoot, 'x1'), { recursive: true });
  const chats = new Map<string, RecordedChat>();
  const { logger, lines } = createTestLog();

  const start = (changes: Partial<SyncAgentDeps> = {}) => {
    const pauses: number[] = [];
    // The stores are read anew from the folder at each start, so an agent started later knows of
    // earlier runs only what they wrote to the disk or sent to the server.
    const pendingDeletions = new PendingDeletionsStore(join(folder, 'pending-deletions.json'), logger);
    const presence = new ThreadLedgerStore(join(folder, 'thread-ledger.json'), logger);
    const agent = new SyncAgent({
      device: { id: deviceId, platform: 'linux' },
      chatsRoot,
      poster: boxCheckpointPoster(access),
      mirror: boxMirrorReader(access),
      reader: { read: async (id) => (chats.get(id) as unknown as EngineThread | undefined) ?? null },
      listThreads: async () =>
        [...chats.values()].map(({ session: { id, directory, parentID = null } }) => ({
          sessionID: id,
          directory,
          parentID,
          temporary: false,
        })),
      forkLink: () => null,
      pendingDeletions,
      tooLarge: new TooLargeMessages(join(folder, 'too-large-messages.json'), logger),
      presence,
      onUnauthorized: () => {},
      logger,
      // Notes the pause and goes on at once, so retries take no time and a test can compare the
      // lengths asked for.
      pause: async (ms) => void pauses.push(ms),
      retryTiming: NEVER,
      ...changes,
    });
    onTestFinished(() => agent.dispose());
    const tell = (type: string, sessionID: string, properties = {}) =>
      agent.handleEvent({ type, sessionID, directory: '', properties });
    // The tests count on a lane running its jobs in order: once this empty job is done, so is what
    // was queued for the chat before it.
    const idle = (id: string) => agent.inThreadLane(id, async () => {});
    return {
      agent,
      pauses,
      presence,
      pendingDeletions,
      tell,
      idle,
      async turn(id: string) {
        tell('session.idle', id);
        await idle(id);
      },
      async reconcile() {
        await agent.reconcile();
        // Deletions still pending are waited for as well, since a deleted chat is no longer among
        // the recorded ones. The list is taken after reconcile, so deletions finished by then are
        // not in it.
        for (const id of [...chats.keys(), ...pendingDeletions.list()]) await idle(id);
      },
    };
  };
  // Replaces the whole chat of that id, which is how the tests add, change or take back messages.
  const record = (...chat: Parameters<typeof recordedChat>) => void chats.set(chat[0], recordedChat(...chat));
  return { chats, record, start, lines, chatsRoot, folder };
}

async function openBox(settings = {}) {
  const { box, signIn } = await startTestBox(settings);
  const access = await signIn();
  const get = async (path: string): Promise<unknown> => {
    const answer = await fetch(box.origin + path, { headers: { authorization: `Bearer ${access.getToken()}` } });
    return answer.json();
  };
  return {
    box,
    access,
    messages: async (id: string) => threadMessagesViewSchema.parse(await get(`/v1/threads/${id}/messages`)),
    /** Null when the server shows no such chat. */
    messageIds: async (id: string) => {
      // An answer that isn't a list of messages gives null and doesn't throw, so a test can poll
      // until a chat appears or goes.
      const messages = threadMessagesViewSchema.safeParse(await get(`/v1/threads/${id}/messages`)).data;
      return messages?.map(({ info }) => info.id) ?? null;
    },
    /** Each checkpoint that was sent, as the ids of its messages; those that it removes have a minus. */
    posts: () =>
      checkpoints(box.requests()).map(({ thread, messages }) =>
        thread.removed ? 'deleted' : messages.map(({ raw, removed }) => (removed ? `-${raw.id}` : raw.id)).join(' '),
      ),
    keys: () => box.requests().flatMap(({ headers }) => headers['idempotency-key'] ?? []),
  };
}

/**
 * Counts what was requested, not what was accepted: a checkpoint that the server failed or refused
 * is among these too.
 */
const checkpoints = (requests: readonly { readonly body: unknown; readonly path: string }[]) =>
  requests.filter(({ path }) => path === '/v1/ingest/checkpoint').map(({ body }) => body as CheckpointEnvelope);

test('a chat comes back from the server as it was, but for the place of its folder', async () => {
  const { access, messages, posts } = await openBox();
  const { record, start, chatsRoot } = install(access);
  const directory = join(chatsRoot, 'x1');
  record(
    'chat',
    [
      [
        'm1',
        { type: 'text', text: `Смотри ${directory}/report.txt` },
        { type: 'file', mime: 'image/png', url: PICTURE },
      ],
    ],
    { directory },
  );
  const { turn, reconcile } = start();
  await turn('chat');
  const [message] = await messages('chat');
  expect(message!.parts).toMatchObject([{ text: 'Смотри файлы чата/x1/report.txt' }, { url: PICTURE }]);
  // Neither a look at the server in the same run nor one after a restart may send the unchanged
  // chat again.
  await reconcile();
  await start().reconcile();
  expect(posts()).toEqual(['m1']);
});

test('a message that the chat no longer has goes from the server at the next turn', async () => {
  const { access, messageIds, posts } = await openBox();
  const { record, start } = install(access);
  record('chat', ['m1', 'm2', 'm3']);
  await start().turn('chat');

  const afterRestart = start();
  await afterRestart.reconcile();
  record('chat', ['m1', 'm4']);
  await afterRestart.turn('chat');
  // The agent was started anew before this turn, and still it names m2 and m3 as gone. The
  // removals follow the messages that the chat has.
  expect(posts()).toEqual(['m1 m2 m3', 'm1 m4 -m2 -m3']);
  expect(await messageIds('chat')).toEqual(['m1', 'm4']);

  // This time no turn ends; reconciling alone has to notice the missing message.
  record('chat', ['m1']);
  await start().reconcile();
  expect(await messageIds('chat')).toEqual(['m1']);
});

test('a message taken back just after a start goes from the server, also while that is slow to tell what it holds', async () => {
  const { box, access, messageIds } = await openBox();
  const { record, start } = install(access);
  record('chat', ['m1', 'm2']);
  await start().turn('chat');

  record('chat', ['m1', 'm3']);
  const { agent, turn, idle } = start();
  // One slow answer, so that the turn below falls while reconcile still waits to learn what the
  // server holds.
  box.fail('GET /v1/reconcile/watermarks', { delayMs: 200 }, 1);
  const looked = agent.reconcile();
  await turn('chat');
  await looked;
  await idle('chat');
  expect(await messageIds('chat')).toEqual(['m1', 'm3']);
});

test('a chat deleted while the server is away is deleted there later, also by the next run', async () => {
  const { box, access, messageIds, posts } = await openBox();
  const { chats, record, start, folder } = install(access);
  record('chat', ['m1']);
  const first = start();
  await first.turn('chat');

  // Without a count the fault lasts until mend is called, so no retry of the first run can get
  // through.
  const mend = box.fail(CHECKPOINT, 'break');
  chats.delete('chat');
  const deletion = first.agent.deleteThread('chat');
  // Read before the deletion is awaited: the id must be on the disk before the server has
  // answered, or a crash in between would lose it.
  expect(JSON.parse(readFileSync(join(folder, 'pending-deletions.json'), 'utf8'))).toEqual(['chat']);
  expect(await deletion).toBe('failed');
  mend();

  const second = start();
  expect(second.pendingDeletions.list()).toEqual(['chat']);
  await second.reconcile();
  expect(second.pendingDeletions.list()).toEqual([]);
  expect(second.presence.has('chat')).toBe(false);
  expect(await messageIds('chat')).toBeNull();
  expect(posts().at(-1)).toBe('deleted');
});

test('while a chat is being deleted nothing else of it is sent, and its deletion once', async () => {
  const { access, posts } = await openBox();
  const { record, start } = install(access);
  record('chat', ['m1']);
  const { agent, turn, tell, idle, presence } = start();
  await turn('chat');

  record('chat', ['m1', 'm2']);
  let free = () => {};
  // Occupies the chat's lane until free is called, so that the ended turn and both deletions have
  // to wait behind it. Until this job starts, free does nothing; it must have started by the time
  // free is called below.
  void agent.inThreadLane('chat', () => new Promise<void>((resolve) => (free = resolve)));
  tell('session.idle', 'chat');
  const deletions = [agent.deleteThread('chat'), agent.deleteThread('chat')];
  await agent.reconcile();
  free();
  expect(await Promise.all(deletions)).toEqual(['ok', 'ok']);
  await turn('chat');
  await agent.reconcile();
  await idle('chat');
  // The message m2 was there before the deletion, but neither the waiting turn nor reconcile may
  // send it, and two calls for a deletion make one request.
  expect(posts()).toEqual(['m1', 'deleted']);
  expect(presence.has('chat')).toBe(false);
});

test('a chat deleted from another device is no longer sent, and stays here', async () => {
  const { access, posts } = await openBox();
  // Two devices with one sign-in, so a chat deleted from the second is gone on the server for the
  // first as well.
  const [here, there] = [install(access), install(access, 'desktop')];
  here.record('chat', ['m1']);
  const { agent, turn, reconcile, presence } = here.start();
  const deleted: string[] = [];
  // Throws on purpose: the listener after it must still be called, and the failure must end up in
  // the log.
  agent.onThreadDeletedElsewhere(() => {
    throw new Error('broken');
  });
  agent.onThreadDeletedElsewhere((id) => deleted.push(id));
  await turn('chat');
  await there.start().agent.deleteThread('chat');

  await turn('chat');
  await turn('chat');
  await reconcile();
  // The last m1 is the turn by which this device learns of the deletion. The second turn and the
  // reconcile after it send nothing.
  expect(posts()).toEqual(['m1', 'deleted', 'm1']);
  expect(deleted).toEqual(['chat']);
  expect(presence.deleted()).toEqual(['chat']);
  expect(here.lines).toContain('Thread-deleted listener failed: broken');
});

test('what happened without the server reaches it as soon as it answers', async () => {
  const { box, access, messageIds } = await openBox();
  const { chats, record, start } = install(access);
  record('kept', ['m1']);
  record('dropped', ['m1']);
  const { agent, turn } = start();
  await turn('kept');
  await turn('dropped');

  const mend = box.fail('* /v1/*', { status: 502 });
  record('kept', ['m1', 'm2']);
  record('begun', ['m1']);
  record('subtask', ['m1'], { parentID: 'begun' });
  // The subtask's turn ends before that of its parent, and the server has seen neither; both must
  // arrive in the end.
  for (const id of ['kept', 'subtask', 'begun']) await turn(id);
  chats.delete('dropped');
  expect(await agent.deleteThread('dropped')).toBe('failed');
  mend();

  agent.noteServerBack();
  // Nothing here waits for the work that noteServerBack sets off, hence the polling.
  await expect.poll(() => messageIds('begun')).toEqual(['m1']);
  await expect.poll(() => messageIds('kept')).toEqual(['m1', 'm2']);
  await expect.poll(() => messageIds('subtask')).toEqual(['m1']);
  await expect.poll(() => messageIds('dropped')).toBeNull();
});

test('a server that goes again and again is found by itself, and then left in peace', async () => {
  const { box, access, messageIds, posts } = await openBox();
  const { record, start } = install(access);
  record('chat', ['m1']);
  const { turn } = start({ retryTiming: { drainBaseMs: 1, drainMaxMs: 20 } });
  box.fail('GET /v1/reconcile/watermarks', { status: 502 }, 2);
  // Eight failed checkpoints and the one that arrives make the nine posts expected below.
  box.fail(CHECKPOINT, 'break', 8);
  await turn('chat');
  await expect.poll(() => messageIds('chat')).toEqual(['m1']);
  // Five times the longest pause of 20 ms, so that a retry still going on would show as a tenth
  // post.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(posts()).toHaveLength(9);
});

test.each([
  ['the server refuses', { status: 400 }, 1],
  ['a sign-in page of the network answers', 'malformed', 4],
] as const)('a deletion that %s is tried again', async (_, fault, times) => {
  const { box, access, messageIds } = await openBox();
  const { chats, record, start } = install(access);
  record('chat', ['m1']);
  const { agent, turn, reconcile } = start();
  await turn('chat');
  box.fail(CHECKPOINT, fault, times);
  chats.delete('chat');
  await agent.deleteThread('chat');
  // The deletion has failed, so the server still shows the chat; the reconcile that follows has to
  // bring it there.
  expect(await messageIds('chat')).toEqual(['m1']);
  await reconcile();
  expect(await messageIds('chat')).toBeNull();
});

test('a chat renamed, taken back or branched off between two turns is sent, and not while a turn runs', async () => {
  const { access, messageIds, posts } = await openBox();
  const { record, start } = install(access);
  const { tell, turn, idle } = start();
  const change = async (id: string) => {
    tell('session.updated', id);
    // Gives work that the event sets off a little later the time to get into the lane before idle
    // queues behind it.
    await new Promise(setImmediate);
    await idle(id);
  };
  record('chat', ['m1', 'm2']);
  await turn('chat');
  record('chat', ['m1']);
  await change('chat');
  expect(await messageIds('chat')).toEqual(['m1']);

  record('empty', []);
  await change('empty');
  record('branch', ['m1']);
  await change('branch');
  // The empty chat has left no entry. The branch is sent without waiting for a turn of its own.
  expect(posts()).toEqual(['m1 m2', 'm1 -m2', 'm1']);

  // From here on a turn runs in the chat, so the same event as before must send nothing.
  tell('session.status', 'chat', { status: { type: 'busy' } });
  await change('chat');
  expect(posts()).toHaveLength(3);
});

test('a chat changed after the clock was set back is sent', async () => {
  const { access, messages, posts } = await openBox();
  const { record, start } = install(access);
  record('chat', ['old'], { updated: 5000 });
  await start().reconcile();
  // The id stays the same and the time of the change goes back from 5000 to 4000, so a check for a
  // later time or for new ids would miss it.
  record('chat', [['old', { type: 'text', text: 'new' }]], { updated: 4000 });
  await start().reconcile();
  expect((await messages('chat'))[0]!.parts).toMatchObject([{ text: 'new' }]);
  await start().reconcile();
  expect(posts()).toHaveLength(2);
});

test('a message that the server can not store as it is arrives with a sign in place of each such character', async () => {
  const { access, messages, posts } = await openBox();
  const { record, start } = install(access);
  // Holds a NUL and half a character in values, and a NUL in a key. The whole emoji must come
  // through unharmed.
  record('chat', [['m1', { type: 'text', text: 'a\0b \ud83d 😀', metadata: { 'k\0': '\ude00' } }]]);
  await start().turn('chat');
  expect((await messages('chat'))[0]!.parts).toMatchObject([{ text: 'a�b � 😀', metadata: { 'k�': '�' } }]);
  // What the server holds now differs from the engine's record in those signs; that must not count
  // as a change, or the chat would be sent at every start.
  await start().reconcile();
  expect(posts()).toHaveLength(1);
});

test('a message too large for the server is left out, and everything else of its chat arrives', async () => {
  const { access, messageIds, posts } = await openBox({ settings: { checkpointLimitBytes: 3000 } });
  const { record, start, lines } = install(access);
  // With a limit of 3000 bytes, 4000 characters are too much even when the message goes alone.
  const withText = (length: number) => ['m2', { type: 'text', text: 'x'.repeat(length) }] as const;
  record('chat', ['m1', withText(4000), 'm3']);
  const { turn, reconcile, presence } = start();
  await turn('chat');
  expect(await messageIds('chat')).toEqual(['m1', 'm3']);
  expect(lines).toContain('Message m2 of chat is too large for the server and stays on this device');

  // Finding the message that is too large took several posts, so only those after this point are
  // compared.
  const sent = posts().length;
  record('chat', ['m1', withText(4000), 'm3', 'm4']);
  await turn('chat');
  await reconcile();
  await start().reconcile();
  // One post for the turn, without another try of m2, and none from the two reconciles, the second
  // of them after a restart.
  expect(posts().slice(sent)).toEqual(['m1 m3 m4']);

  // The same message, now short, has to arrive: being left out once must not hold for its id for
  // good.
  record('chat', ['m1', withText(10), 'm3', 'm4']);
  await turn('chat');
  expect(await messageIds('chat')).toEqual(['m1', 'm2', 'm3', 'm4']);

  // The only message stays here, yet the chat itself is entered in the ledger.
  record('single', [withText(4000)]);
  await turn('single');
  expect(presence.has('single')).toBe(true);
});

test('a checkpoint that is too large goes in halves', async () => {
  const { box, access, messageIds, posts } = await openBox();
  const { record, start } = install(access);
  record('chat', ['m1', 'm2', 'm3', 'm4', 'm5']);
  box.fail(CHECKPOINT, { status: 413 }, 1);
  await start().turn('chat');
  // The first post is the whole checkpoint that was refused. Five messages are then cut into three
  // and two.
  expect(posts().slice(1)).toEqual(['m1 m2 m3', 'm4 m5']);
  expect(await messageIds('chat')).toEqual(['m1', 'm2', 'm3', 'm4', 'm5']);
});

test('a checkpoint of which only one half arrived is made good, though the counts agree', async () => {
  const { box, access, messageIds } = await openBox();
  const { record, start } = install(access);
  record('chat', ['m1', 'm2', 'm3']);
  const { turn, reconcile } = start();
  await turn('chat');

  record('chat', ['m1', 'm2', 'm4'], { updated: 5000 });
  // The faults are used up in this order: the whole checkpoint is refused as too large, the first
  // half passes, and the second half meets four 503 answers, which is as often as it is tried.
  box.fail(CHECKPOINT, { status: 413 }, 1);
  box.fail(CHECKPOINT, { delayMs: 0 }, 1);
  box.fail(CHECKPOINT, { status: 503 }, 4);
  await turn('chat');
  // The half with m4 and the removal of m3 is lost. The server now has three messages, as many as
  // the chat, so comparing counts would find nothing wrong.
  expect(await messageIds('chat')).toEqual(['m1', 'm2', 'm3']);
  await reconcile();
  expect(await messageIds('chat')).toEqual(['m1', 'm2', 'm4']);
});

test('a busy server is asked again, with growing pauses and one key', async () => {
  const { box, access, keys } = await openBox();
  const { record, start, lines } = install(access);
  record('chat', ['m1']);
  const { turn, pauses } = start({ poster: boxCheckpointPoster({ ...access, clientVersion: '1.2.3' }) });
  box.fail(CHECKPOINT, { status: 500 }, 3);
  await turn('chat');
  // Three failures, three pauses, each twice the one before; the fourth request succeeds.
  expect(pauses).toEqual([500, 1000, 2000]);
  expect(keys()).toHaveLength(4);
  // The retries carry the key of the first request, as they are the same checkpoint.
  expect(new Set(keys()).size).toBe(1);
  expect(lines).toEqual(['Mirrored thread chat']);
  expect(box.requests().at(-1)!.headers).toMatchObject({ 'x-orvanta-client-version': '1.2.3' });

  box.fail(CHECKPOINT, { status: 503 }, 4);
  await turn('chat');
  expect(lines.slice(1)).toEqual(['Checkpoint of chat kept failing (503); reconcile will retry']);
});

test('turns that end while a checkpoint is under way are sent together', async () => {
  const { access, posts } = await openBox();
  const { record, start } = install(access);
  const poster = boxCheckpointPoster(access);
  const { tell, turn } = start({
    poster: {
      post(envelope, key) {
        // Only during the first post: three more turns end while it is under way, each with
        // another last message.
        for (const last of posts().length === 0 ? ['m2', 'm3', 'm4'] : []) {
          record('chat', ['m1', last]);
          tell('session.idle', 'chat');
        }
        return poster.post(envelope, key);
      },
    },
  });
  record('chat', ['m1']);
  await turn('chat');
  await turn('chat');
  // The three turns give one post with the last state, so m2 and m3 are never sent. The final
  // entry comes from the second explicit turn.
  expect(posts()).toEqual(['m1', 'm1 m4', 'm1 m4']);
});

test('a refused chat is tried once more against what the server holds, then given up', async () => {
  const { box, access, posts } = await openBox();
  const { record, start } = install(access);
  record('chat', ['m1']);
  const { agent, turn, idle } = start();
  const unsyncable: string[] = [];
  agent.onThreadUnsyncable((id) => unsyncable.push(id));
  // Three refusals are ready but only two posts are expected: the agent must stop by itself before
  // they run out.
  box.fail(CHECKPOINT, { status: 422 }, 3);
  await turn('chat');
  await idle('chat');
  expect(unsyncable).toEqual(['chat']);
  expect(posts()).toHaveLength(2);
});

test('without a session the person is asked to sign in, and nothing is sent', async () => {
  const { box, access } = await openBox();
  const { record, start } = install({ ...access, getToken: () => null });
  record('chat', ['m1']);
  let asked = 0;
  const { turn, reconcile, agent } = start({ onUnauthorized: () => (asked += 1) });
  // Signing in and starting have made requests already, so later ones are counted from here.
  const before = box.requests().length;
  await turn('chat');
  await reconcile();
  // The turn and the reconcile both lack a session, but the person is asked once.
  expect(asked).toBe(1);
  expect(await agent.deleteThread('chat')).toBe('unauthorized');
  expect(box.requests()).toHaveLength(before);
});

test('what belongs to a temporary chat or waits for the engine to delete it stays here', async () => {
  const { access, posts } = await openBox();
  const { record, start, folder } = install(access);
  record('marked', ['m1'], { metadata: { orvanta: { workingDirectory: null, temporary: true } } });
  record('known', ['m1']);
  record('covered', ['m1']);
  record('deleted', ['m1']);
  record('empty', []);
  // A list of its own, apart from the deletions that the server has yet to hear of.
  const engineDeletions = new PendingDeletionsStore(join(folder, 'engine-deletions.json'), createTestLog().logger);
  engineDeletions.remember('deleted');
  const { turn, reconcile } = start({
    engineDeletions,
    isTemporary: (id) => id === 'known',
    coversRecord: ({ id }) => id === 'covered',
  });
  // No turn is told for the empty chat; it must stay here when reconcile goes through the list.
  for (const id of ['marked', 'known', 'covered', 'deleted']) await turn(id);
  await reconcile();
  expect(posts()).toEqual([]);
});

test('chats that the server never had are sent four at a time, until one does not arrive', async () => {
  const { access, posts } = await openBox();
  const { record, start, chats } = install(access);
  for (let index = 0; index < 10; index += 1) record(`chat-${index}`, [`m${index}`]);
  const poster = boxCheckpointPoster(access);
  let running = 0;
  let most = 0;
  const { reconcile, presence } = start({
    poster: {
      async post(envelope, key) {
        running += 1;
        most = Math.max(most, running);
        // This chat is answered without reaching the test server, so it never shows among the
        // posts: at most nine of the ten can.
        const isRefused = envelope.thread.raw.id === 'chat-0';
        const answer = isRefused ? { status: 500, body: null } : await poster.post(envelope, key);
        running -= 1;
        return answer;
      },
    },
  });
  await reconcile();
  expect(most).toBeLessThanOrEqual(4);
  // Less than nine shows that the first round stopped early after the failure. The second round
  // brings the rest.
  expect(posts().length).toBeLessThan(9);

  await reconcile();
  expect(presence.list()).toHaveLength(chats.size - 1);
  expect(posts()).toHaveLength(9);
});

test('a chat that the server does not take keeps none from it that takes long to read', async () => {
  const { box, access } = await openBox();
  const { record, start, chats } = install(access);
  record('refused', ['m1']);
  record('slow', ['m1']);
  // Four failures use up the tries of one delivery, so the refused chat fails for this round.
  box.fail(CHECKPOINT, { status: 500 }, 4);
  const { reconcile, idle, presence } = start({
    reader: {
      async read(id) {
        // Holds back the reading of this chat until the other's lane is done, so that the failure
        // comes while this one is already under way.
        if (id === 'slow') await idle('refused');
        return chats.get(id) as unknown as EngineThread;
      },
    },
  });
  await reconcile();
  expect(presence.list()).toEqual(['slow']);
});

test('chats that the server has are free while long uploads of others go on', async () => {
  const { access } = await openBox();
  const { record, start } = install(access);
  record('held', ['m1']);
  await start().turn('held');
  for (let index = 0; index < 6; index += 1) record(`new-${index}`, ['m1']);
  // These uploads never end, and there are more new chats than may be sent at a time. Reconcile
  // must return all the same, and the lane of the held chat must be free; otherwise the test runs
  // into its time limit.
  const { agent, idle } = start({ poster: { post: () => new Promise(() => {}) } });
  await agent.reconcile();
  await idle('held');
});

test('a chat sent while the server tells what it holds is not sent again', async () => {
  const { access, posts } = await openBox();
  const { record, start } = install(access);
  record('chat', ['m1']);
  record('other', ['n1']);
  const mirror = boxMirrorReader(access);
  const installed = start({
    mirror: {
      ...mirror,
      async watermarks() {
        // Asked for before the turns below, so the agent gets an answer that is already out of
        // date and must not send again what went out in the meantime.
        const watermarks = await mirror.watermarks();
        record('chat', ['m1', 'm2']);
        await installed.turn('chat');
        await installed.turn('other');
        return watermarks;
      },
    },
  });
  await installed.turn('chat');
  await installed.reconcile();
  expect(posts()).toEqual(['m1', 'm1 m2', 'n1']);
});

test('one chat that can not be read keeps nothing else from the server', async () => {
  const { access, posts } = await openBox();
  const { record, start, lines, chats } = install(access);
  record('chat', ['m1']);
  record('other', ['n1']);
  let isBroken = true;
  const { turn, reconcile } = start({
    reader: {
      async read(id) {
        if (isBroken && id === 'chat') throw new Error('engine away');
        return chats.get(id) as unknown as EngineThread;
      },
    },
  });
  await turn('chat');
  await reconcile();
  // The failed reading in the turn and in reconcile concerns one chat only; the other is sent.
  expect(posts()).toEqual(['n1']);
  isBroken = false;
  // The same lane has to work again after its earlier job failed.
  await turn('chat');
  expect(posts()).toEqual(['n1', 'm1']);
  expect(lines).toContain('Sync could not read thread chat: engine away');
});

/*
 * Runs chat deletion against a fake engine and real folders on disk, then checks what is left in
 * the places that know of a chat. The fake answers from a list of chats that shrinks as they are
 * deleted, unless a test has set a trouble for that request. Waiting deletions and calls to the
 * account go into plain collections that outlive a single deletion object. So a test can cut one
 * off and let a second, built over the same collections, play the next run.
 */
import { existsSync, mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { EngineClient, EngineReply, EngineRequest } from '../../engine/connection/engine-client.ts';
import { EngineNotReady } from '../../engine/supervisor/opencode-supervisor.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { createTestLog } from '../../server/test-log.ts';
import { createEngineRequests } from '../engine-requests.ts';
import { createTurnsUnderWay } from '../turns/turns-under-way.ts';
import { createChatDeletion } from './chat-deletion.ts';
import { createKnownChats } from './known-chats.ts';

/**
 * The directory is a bare name such as 'a', which the fake engine's listing turns into a full
 * path. A parentID marks a session begun within another chat, and such a session doesn't keep a
 * folder in use.
 */
interface Held {
  readonly id: string;
  readonly directory: string;
  readonly parentID?: string;
}

/** An engine that holds these chats, each in the folder of that name. */
function deletionOf(chats: readonly Held[]) {
  const home = temporaryFolder();
  const chatsRoot = join(home, 'chats');
  const folder = (name: string) => join(chatsRoot, name);
  for (const { directory } of chats) mkdirSync(join(folder(directory), 'files'), { recursive: true });
  /** By request, what comes instead of the engine's answer. */
  const troubles = new Map<string, () => EngineReply | Promise<never>>();
  const engine = { isReady: true, isDiskFull: false, held: chats, troubles, asked: [] as unknown[] };
  const request = async ({ method, path, query }: EngineRequest) => {
    engine.asked.push([path, query?.directory]);
    // The key leaves out the query: 'DELETE /session/chat' matches whatever folder is named with
    // it.
    const trouble = troubles.get(`${method} ${path}`);
    if (trouble) return trouble();
    if (method === 'GET') {
      return { status: 200, body: engine.held.map((chat) => ({ ...chat, directory: folder(chat.directory) })) };
    }
    if (method === 'DELETE') {
      const deleted = path.split('/').at(-1);
      if (!engine.held.some(({ id }) => id === deleted)) return { status: 404, body: {} };
      // Sessions begun within the deleted chat go with it: for 'chat', the row with id 'subtask'
      // and parentID 'chat' is dropped too. This reaches one level down.
      engine.held = engine.held.filter(({ id, parentID }) => ![id, parentID].includes(deleted));
    }
    return { status: 200, body: true };
  };
  const waiting = new Set<string>();
  const told: string[] = [];
  const knownChats = createKnownChats();
  const { logger } = createTestLog();
  const client = () => {
    if (!engine.isReady) throw new EngineNotReady();
    return { request } as EngineClient;
  };
  const requests = createEngineRequests({ engine: { client }, chatsRoot, logger });
  const turns = createTurnsUnderWay({ engine: { isBusyBeside: () => false }, requests });
  // A new deletion object has lanes of its own, so a deletion that hangs in the old one doesn't
  // block it, while the waiting set is the same.
  const start = () =>
    createChatDeletion({
      requests,
      knownChats,
      turns,
      chatsRoot,
      isEngineReady: () => engine.isReady,
      engineDeletions: {
        remember(id) {
          waiting.add(id);
          // With a full disk the id is still held for this run, but the answer says that the next
          // start won't know of it.
          return !engine.isDiskFull;
        },
        forget: (id) => void waiting.delete(id),
        has: (id) => waiting.has(id),
        list: () => [...waiting],
      },
      deleteThread: (id) => void told.push(`thread ${id}`),
      noteDiscarded(id) {
        knownChats.forget(id);
        told.push(`temporary ${id}`);
      },
      logger,
    });
  const deletion = start();
  const left = () => [...new Set(chats.map(({ directory }) => directory))].filter((name) => existsSync(folder(name)));
  return { ...deletion, start, engine, home, folder, waiting, told, knownChats, turns, left };
}

/**
 * No answer leaves the deletion for later, while a status of 500 counts as the engine's refusal
 * and keeps the chat.
 */
const NO_ANSWER = () => Promise.reject(new Error('No answer'));
const REFUSAL = () => ({ status: 500, body: {} });

test('a chat takes its folder along, though its agent began other sessions there', async () => {
  const { deleteSession, left, engine } = deletionOf([
    { id: 'chat', directory: 'a' },
    { id: 'subtask', directory: 'a', parentID: 'chat' },
    { id: 'other', directory: 'b' },
  ]);
  engine.troubles.set('POST /session/chat/abort', NO_ANSWER);
  expect(await deleteSession({ sessionID: 'chat', directory: '' })).toEqual({ ok: true, value: null });
  expect([engine.held.map(({ id }) => id), left()]).toEqual([['other'], ['b']]);
});

test('a turn is stopped with its chat, also where the agent has planted rules for itself', async () => {
  const { deleteSession, folder, engine } = deletionOf([{ id: 'chat', directory: 'a' }]);
  // A folder that still carries such rules is not named to the engine, and then no abort is sent.
  // The request expected below thus shows that the rules were removed first.
  for (const name of ['AGENTS.md', '.opencode']) mkdirSync(folder(`a/${name}`));
  await deleteSession({ sessionID: 'chat', directory: '' });
  expect(engine.asked).toContainEqual(['/session/chat/abort', folder('a')]);
});

test.each(['GET /session', 'POST /session/chat/abort', 'DELETE /session/chat'])(
  'a deletion that is cut off at %s is finished by the next start',
  async (request) => {
    const { deleteSession, start, engine, waiting, told, left } = deletionOf([{ id: 'chat', directory: 'a' }]);
    await new Promise<void>((ended) => {
      // The deletion gets as far as this request and then waits on a promise that never settles,
      // as if the program had ended there.
      engine.troubles.set(request, () => {
        ended();
        return new Promise(() => {});
      });
      void deleteSession({ sessionID: 'chat', directory: '' });
    });
    // The chat is noted before the first request, and the account hears of it after the engine's
    // part, so at all three points the one is filled and the other empty.
    expect([[...waiting], told]).toEqual([['chat'], []]);
    engine.troubles.clear();
    await start().finishDeletions();
    expect([engine.held, left(), told, waiting.size]).toEqual([[], [], ['thread chat'], 0]);
  },
);

test('a chat that the engine won’t delete is back, and the server keeps it too', async () => {
  const { deleteSession, engine, waiting, told, left } = deletionOf([{ id: 'chat', directory: 'a' }]);
  engine.troubles.set('DELETE /session/chat', REFUSAL);
  expect(await deleteSession({ sessionID: 'chat', directory: '' })).toMatchObject({ ok: false });
  expect([waiting.size, told, left()]).toEqual([0, [], ['a']]);
});

test.each(['GET /session', 'DELETE /session/chat'])(
  'a chat whose engine dies at %s is deleted everywhere else, and there once it is back',
  async (request) => {
    const { deleteSession, finishDeletions, engine, waiting, told } = deletionOf([{ id: 'chat', directory: 'a' }]);
    engine.troubles.set(request, NO_ANSWER);
    expect(await deleteSession({ sessionID: 'chat', directory: '' })).toEqual({ ok: true, value: null });
    // Just the first entry is compared: the deletion also starts finishDeletions in the
    // background, which may tell the account a second time.
    expect([[...waiting], told[0]]).toEqual([['chat'], 'thread chat']);
    engine.troubles.clear();
    await finishDeletions();
    expect([engine.held, waiting.size]).toEqual([[], 0]);
  },
);

test('a chat stays when neither the engine nor the disk takes its deletion', async () => {
  const { deleteSession, engine, waiting, told, left } = deletionOf([{ id: 'chat', directory: 'a' }]);
  // With the engine down the deletion has to wait, and with the disk full it can't be noted for
  // the next start, so it is refused and taken back.
  engine.isDiskFull = true;
  engine.isReady = false;
  expect(await deleteSession({ sessionID: 'chat', directory: '' })).toMatchObject({ ok: false });
  expect([waiting.size, told, left()]).toEqual([0, [], ['a']]);
  engine.isReady = true;
  expect(await deleteSession({ sessionID: 'chat', directory: '' })).toMatchObject({ ok: true });
});

test('a message that waits for its documents doesn’t outlive its chat, though the engine is down', async () => {
  const { deleteSession, engine, turns } = deletionOf([{ id: 'chat', directory: 'a' }]);
  engine.isReady = false;
  // The signal is aborted without the engine's help, as deleteSession calls stopSending before it
  // asks for anything.
  const [waiting, other] = [turns.begin('chat'), turns.begin('other')];
  await deleteSession({ sessionID: 'chat', directory: '' });
  expect([waiting.stopped.aborted, other.stopped.aborted]).toEqual([true, false]);
});

test('a temporary chat is forgotten here, and the server never hears of it', async () => {
  const { deleteSession, told, knownChats } = deletionOf([{ id: 'chat', directory: 'a' }]);
  knownChats.noteTemporary('chat');
  for (const sessionID of ['chat', 'other']) await deleteSession({ sessionID, directory: '' });
  expect(told).toEqual(['temporary chat', 'thread other']);
});

test('a chat that is deleted twice at once is gone, and the server still never hears of a temporary one', async () => {
  const { deleteSession, told, knownChats } = deletionOf([{ id: 'chat', directory: 'a' }]);
  knownChats.noteTemporary('chat');
  const session = { sessionID: 'chat', directory: '' };
  const done = { ok: true, value: null };
  // Both calls read isTemporary before either has run. Read later, the second would find the chat
  // forgotten and tell the account as for an ordinary one.
  expect(await Promise.all([deleteSession(session), deleteSession(session)])).toEqual([done, done]);
  expect(told).toEqual(['temporary chat', 'temporary chat']);
});

test('a folder that chats share goes with the last of them', async () => {
  const { deleteSession, finishDeletions, left, engine, waiting } = deletionOf([
    { id: 'one', directory: 'a' },
    { id: 'two', directory: 'a' },
    { id: 'three', directory: 'a' },
  ]);
  await deleteSession({ sessionID: 'one', directory: '' });
  expect(left()).toEqual(['a']);
  engine.isReady = false;
  for (const sessionID of ['two', 'three']) await deleteSession({ sessionID, directory: '' });
  expect([...waiting]).toEqual(['two', 'three']);
  engine.isReady = true;
  // Once 'two' is dropped the folder is still held by 'three', so it goes with the second of them.
  await finishDeletions();
  expect([waiting.size, left()]).toEqual([0, []]);
});

test('whatever folder is named for a chat that the engine does not hold, nothing of others goes', async () => {
  const { deleteSession, home, folder } = deletionOf([{ id: 'other', directory: 'b' }]);
  const own = folder('c');
  const kept = [folder('b/files'), join(home, 'documents'), join(home, 'c')];
  for (const path of [own, ...kept, join(home, 'work')]) mkdirSync(path, { recursive: true });
  symlinkSync(join(home, 'documents'), folder('link'));
  symlinkSync(join(home, 'work'), folder('work'));
  // To the system the last one is the folder beside what the link leads to.
  const named = ['', 'relative', folder('.'), folder('b'), folder('b/files'), folder('link'), `${folder('work')}/../c`];
  // The engine holds no 'gone', so the folder to remove is the one that the caller names, and the
  // checks on it must spare the others.
  for (const directory of named) await deleteSession({ sessionID: 'gone', directory });
  expect(kept.map(existsSync)).toEqual([true, true, true]);
  // The last name is chats/work/../c. Read as text it is chats/c, which goes; followed through the
  // link it would be home/c, which has to stay.
  expect(existsSync(own)).toBe(false);
});

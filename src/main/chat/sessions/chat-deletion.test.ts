import { existsSync, mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { EngineClient, EngineRequest } from '../../engine/connection/engine-client.ts';
import { EngineNotReady } from '../../engine/supervisor/opencode-supervisor.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { createTestLog } from '../../server/test-log.ts';
import { createChatState } from '../chat-state.ts';
import { createEngineRequests } from '../engine-requests.ts';
import { createTurnControl } from '../turns/turn-control.ts';
import { createChatDeletion } from './chat-deletion.ts';
import { TemporaryChats } from './temporary-chats.ts';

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
  const engine = { isReady: true, held: chats, fails: '', asked: [] as unknown[] };
  const request = async ({ method, path, query }: EngineRequest) => {
    engine.asked.push([path, query?.directory]);
    if (`${method} ${path}` === engine.fails) throw new Error('No answer');
    if (method === 'GET') {
      return { status: 200, body: engine.held.map((chat) => ({ ...chat, directory: folder(chat.directory) })) };
    }
    if (method === 'DELETE') {
      const deleted = path.split('/').at(-1);
      if (!engine.held.some(({ id }) => id === deleted)) return { status: 404, body: {} };
      engine.held = engine.held.filter(({ id, parentID }) => ![id, parentID].includes(deleted));
    }
    return { status: 200, body: true };
  };
  const waiting = new Set<string>();
  const told: string[] = [];
  const temporary = new TemporaryChats();
  const { logger } = createTestLog();
  const client = () => {
    if (!engine.isReady) throw new EngineNotReady();
    return { request } as EngineClient;
  };
  const requests = createEngineRequests({ engine: { client }, chatsRoot, logger });
  const state = createChatState(temporary);
  const deletion = createChatDeletion({
    requests,
    state,
    chatsRoot,
    isEngineReady: () => engine.isReady,
    abort: createTurnControl(requests, state).abort,
    engineDeletions: {
      remember: (id) => void waiting.add(id),
      forget: (id) => void waiting.delete(id),
      list: () => [...waiting],
    },
    deleteThread: async (id) => told.push(`thread ${id}`),
    noteDiscarded(id) {
      temporary.forget(id);
      told.push(`temporary ${id}`);
    },
    logger,
  });
  const left = () => [...new Set(chats.map(({ directory }) => directory))].filter((name) => existsSync(folder(name)));
  return { ...deletion, engine, home, folder, waiting, told, temporary, left };
}

test('a chat takes its folder along, though its agent began other sessions there', async () => {
  const { deleteSession, left, engine } = deletionOf([
    { id: 'chat', directory: 'a' },
    { id: 'subtask', directory: 'a', parentID: 'chat' },
    { id: 'other', directory: 'b' },
  ]);
  engine.fails = 'POST /session/chat/abort';
  expect(await deleteSession({ sessionID: 'chat', directory: '' })).toEqual({ ok: true, value: null });
  expect([engine.held.map(({ id }) => id), left()]).toEqual([['other'], ['b']]);
});

test('a turn is stopped with its chat, also where the agent has planted rules for itself', async () => {
  const { deleteSession, folder, engine } = deletionOf([{ id: 'chat', directory: 'a' }]);
  for (const name of ['AGENTS.md', '.opencode']) mkdirSync(folder(`a/${name}`));
  await deleteSession({ sessionID: 'chat', directory: '' });
  expect(engine.asked).toContainEqual(['/session/chat/abort', folder('a')]);
});

test('a temporary chat is forgotten here, and the server never hears of it', async () => {
  const { deleteSession, told, temporary } = deletionOf([{ id: 'chat', directory: 'a' }]);
  temporary.add('chat');
  for (const sessionID of ['chat', 'other']) await deleteSession({ sessionID, directory: '' });
  expect(told).toEqual(['temporary chat', 'thread other']);
});

test('a chat that is deleted twice at once is gone, and the server still never hears of a temporary one', async () => {
  const { deleteSession, told, temporary } = deletionOf([{ id: 'chat', directory: 'a' }]);
  temporary.add('chat');
  const session = { sessionID: 'chat', directory: '' };
  const done = { ok: true, value: null };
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
  for (const directory of named) await deleteSession({ sessionID: 'gone', directory });
  expect(kept.map(existsSync)).toEqual([true, true, true]);
  expect(existsSync(own)).toBe(false);
});

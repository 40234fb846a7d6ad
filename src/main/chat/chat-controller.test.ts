import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import type { EngineEvent } from '../../shared/engine-event.ts';
import { readLockFile } from '../engine/process/engine-lock.ts';
import { OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import { temporaryFolder, testEngine } from '../engine/test-engine.ts';
import { ChatController } from './chat-controller.ts';
import { TemporaryChats } from './temporary-chats.ts';

const PATIENCE = { timeout: 4000, interval: 5 };
const engines: OpencodeSupervisor[] = [];
afterEach(async () => {
  await Promise.all(engines.splice(0).map((engine) => engine.dispose()));
});

async function openChat() {
  const folder = temporaryFolder();
  const events: EngineEvent[] = [];
  const logger = { info() {}, warn() {}, error() {} };
  const engine = new OpencodeSupervisor({
    binaryPath: await testEngine(),
    folder,
    logger,
    output: logger,
  });
  engine.onEvent((event) => events.push(event));
  engines.push(engine);
  const chatsRoot = join(folder, 'chats');
  const readCatalog = async () => ({ outcome: 'unreachable' }) as const;
  const waiting = new Set<string>();
  const deletedThreads: string[] = [];
  const chat = new ChatController({
    engine,
    readCatalog,
    chatsRoot,
    logger,
    temporary: new TemporaryChats(),
    boxThreads: { messages: async () => ({ ok: false, reason: 'not_found' }) },
    recordFork() {},
    onBoxSeen() {},
    engineDeletions: {
      remember: (id) => void waiting.add(id),
      forget: (id) => void waiting.delete(id),
      list: () => [...waiting],
    },
    deleteThread: async (id) => deletedThreads.push(id),
  });
  const created = await chat.createSession(null);
  if (!created.ok) throw new Error(created.reason);
  const session = { sessionID: created.value.id, directory: created.value.directory };
  const say = (text: string) =>
    chat.prompt({
      ...session,
      modelID: 'practice',
      parts: [{ type: 'text', text }],
      workingDirectory: null,
      busyElsewhere: false,
    });
  const written = () =>
    events.flatMap(({ type, properties }) => (type === 'message.part.delta' ? [properties.delta] : [])).join('');
  const ended = () => vi.waitFor(() => expect(events.at(-1)?.type).toBe('session.idle'), PATIENCE);
  const answers = async () => {
    const messages = await chat.loadMessages(session);
    if (!messages.ok) throw new Error(messages.reason);
    return messages.value.filter(({ info }) => info.role === 'assistant');
  };
  const killEngine = async () => {
    process.kill(readLockFile(join(folder, 'instance.lock'))!.pid, 'SIGKILL');
    await vi.waitFor(() => expect(chat.engineState().status).toBe('idle'), PATIENCE);
  };
  return { chat, engine, session, say, written, ended, answers, killEngine, chatsRoot, waiting, deletedThreads };
}

test('an answer arrives word by word and stands in the history afterwards', async () => {
  const { chat, session, say, written, ended, answers } = await openChat();
  expect(await say('Привет')).toEqual({ ok: true, value: null });
  expect(await chat.sessionStatus(session)).toEqual({ ok: true, value: 'busy' });
  await ended();
  expect(written()).toMatch(/^Привет!/);
  expect(await answers()).toMatchObject([{ parts: [{ text: written() }] }]);
  expect(await chat.sessionStatus(session)).toEqual({ ok: true, value: 'idle' });
});

test('a stopped answer keeps the words that were there', async () => {
  const { chat, session, say, written, ended, answers } = await openChat();
  await say('Привет');
  await vi.waitFor(() => expect(written()).not.toBe(''), PATIENCE);
  expect(await chat.abort(session)).toEqual({ ok: true, value: null });
  await ended();
  expect(await answers()).toMatchObject([
    { info: { error: { name: 'MessageAbortedError' } }, parts: [{ text: written() }] },
  ]);
});

test('an engine that dies costs its unfinished answer and nothing else', async () => {
  const { chat, session, say, written, ended, answers, killEngine } = await openChat();
  await say('Привет');
  await vi.waitFor(() => expect(written()).not.toBe(''), PATIENCE);
  await killEngine();
  expect(await chat.loadMessages(session)).toEqual({
    ok: false,
    reason: 'Ассистент сейчас не запущен. Попробуйте ещё раз чуть позже.',
  });
  const before = written();
  expect(await say('Спасибо')).toEqual({ ok: true, value: null });
  await ended();
  const [cut, next] = await answers();
  expect(cut?.parts[0]?.text).toContain(before);
  expect(next?.parts[0]?.text).toBe(written().slice(before.length));
});

test('a chat that could not be made leaves no folder', async () => {
  const { chat, chatsRoot } = await openChat();
  await engines[0]!.dispose();
  expect(await chat.createSession(null)).toMatchObject({ ok: false });
  expect(readdirSync(chatsRoot)).toHaveLength(1);
});

test('a deleted chat goes from the engine with its folder, also one deleted while the engine was down', async () => {
  const { chat, engine, session, killEngine, chatsRoot, waiting, deletedThreads } = await openChat();
  const other = await chat.createSession(null);
  if (!other.ok) throw new Error(other.reason);
  const sessions = async () => (await engine.client().request({ method: 'GET', path: '/session' })).body;

  expect(await chat.deleteSession(session)).toEqual({ ok: true, value: null });
  expect(await sessions()).toMatchObject([{ id: other.value.id }]);
  expect(readdirSync(chatsRoot)).toHaveLength(1);

  await killEngine();
  const { id: sessionID, directory } = other.value;
  expect(await chat.deleteSession({ sessionID, directory })).toEqual({ ok: true, value: null });
  expect([...waiting]).toEqual([sessionID]);
  await chat.ensureEngine();
  await chat.finishDeletions();
  expect([waiting.size, await sessions(), readdirSync(chatsRoot)]).toEqual([0, [], []]);
  expect(deletedThreads).toEqual([session.sessionID, sessionID]);
});

import { readdirSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import type { EngineEvent } from '../../shared/engine-event.ts';
import { GrantedFolders } from '../engine/permissions/granted-folders.ts';
import { readLockFile } from '../engine/process/engine-lock.ts';
import { startTestEngine } from '../engine/test-engine.ts';
import { addSkill, administer } from '../server/test-administration.ts';
import { startTestBox } from '../server/test-box.ts';
import { createTestLog } from '../server/test-log.ts';
import { createChatController } from './chat-controller.ts';
import { TemporaryChats } from './sessions/temporary-chats.ts';

const PATIENCE = { timeout: 10_000, interval: 5 };

async function openChat() {
  const events: EngineEvent[] = [];
  const server = await startTestBox();
  const { supervisor: engine, directories } = await startTestEngine({ server });
  engine.onEvent((event) => events.push(event));
  const { logger } = createTestLog();
  const { chats: chatsRoot, lockFile } = directories;
  const sandboxes = () => readdirSync(chatsRoot, { withFileTypes: true }).filter((entry) => entry.isDirectory());
  const waiting = new Set<string>();
  const deletedThreads: string[] = [];
  const chat = createChatController({
    engine,
    grantedFolders: new GrantedFolders(),
    readCatalog: async () => ({ outcome: 'unreachable' }),
    chatsRoot,
    logger,
    temporary: new TemporaryChats(),
    boxThreads: { messages: async () => ({ ok: false, reason: 'not_found' }) },
    recordFork() {},
    onBoxSeen() {},
    onTurnFolder() {},
    engineDeletions: {
      remember: (id) => void waiting.add(id),
      forget: (id) => void waiting.delete(id),
      list: () => [...waiting],
    },
    deleteThread: async (id) => deletedThreads.push(id),
    onTemporaryDiscarded() {},
  });
  const created = await chat.createSession(null);
  if (!created.ok) throw new Error(created.reason);
  const session = { sessionID: created.value.id, directory: created.value.directory };
  const say = (text: string, modelID = 'practice') =>
    chat.prompt({
      ...session,
      modelID,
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
    process.kill(readLockFile(lockFile)!.pid, 'SIGKILL');
    await vi.waitFor(() => expect(chat.engineState().status).toBe('restarting'), PATIENCE);
  };
  return {
    signIn: server.signIn,
    chat,
    engine,
    session,
    say,
    written,
    ended,
    answers,
    killEngine,
    sandboxes,
    waiting,
    deletedThreads,
  };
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

test('without an engine no chat is made, no folder is left, and the person reads why', async () => {
  const { chat, engine, say, sandboxes } = await openChat();
  await engine.dispose();
  const refused = { ok: false, reason: 'Ассистент сейчас не запущен. Попробуйте ещё раз чуть позже.' };
  expect([await chat.createSession(null), await say('Привет', 'new')]).toEqual([refused, refused]);
  expect(sandboxes()).toHaveLength(1);
});

test('a deleted chat goes from the engine with its folder, also one deleted while the engine was down', async () => {
  const { chat, engine, session, killEngine, sandboxes, waiting, deletedThreads } = await openChat();
  const other = await chat.createSession(null);
  if (!other.ok) throw new Error(other.reason);
  const sessions = async () => (await engine.client().request({ method: 'GET', path: '/session' })).body;

  expect(await chat.deleteSession(session)).toEqual({ ok: true, value: null });
  expect(await sessions()).toMatchObject([{ id: other.value.id }]);
  expect(sandboxes()).toHaveLength(1);

  await killEngine();
  const { id: sessionID, directory } = other.value;
  expect(await chat.deleteSession({ sessionID, directory })).toEqual({ ok: true, value: null });
  expect([...waiting]).toEqual([sessionID]);
  await chat.ensureEngine();
  await chat.finishDeletions();
  expect([waiting.size, await sessions(), sandboxes()]).toEqual([0, [], []]);
  expect(deletedThreads).toEqual([session.sessionID, sessionID]);
});

test('a skill taken away at the server is gone before the next turn, and not in the middle of another chat', async () => {
  const { chat, engine, session, signIn, ended } = await openChat();
  const admin = await signIn('admin');
  const id = await addSkill(admin, 'offer');
  const send = (busyElsewhere: boolean) =>
    chat.prompt({
      ...session,
      modelID: 'practice',
      parts: [{ type: 'text', text: 'Привет' }],
      workingDirectory: null,
      busyElsewhere,
    });
  const names = async () => (await chat.skills()).ok && engine.provisionedSkills().map(({ name }) => name);
  expect(await send(false)).toEqual({ ok: true, value: null });
  expect(await names()).toContain('offer');
  await ended();

  await administer(admin, { operation: 'skillUpdate', params: { id }, body: { enabled: false } });
  const { generation } = engine.currentState();
  expect(await send(true)).toMatchObject({ ok: false, reason: expect.stringMatching('^Доступ к навыку изменился') });
  expect(engine.currentState().generation).toBe(generation);
  expect(await send(false)).toEqual({ ok: true, value: null });
  expect(await names()).not.toContain('offer');
  expect(engine.currentState().generation).toBe(generation + 1);
});

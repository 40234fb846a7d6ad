/*
 * Drives the chat controller of a test account against a running engine and a test server that
 * records what the model was asked. A typical test opens an account and a chat, sends a prompt,
 * waits until some words of the answer have arrived, and then disturbs the turn: it stops it,
 * kills the engine, or changes a file or a skill. The outcome is read from several sides, namely
 * the controller's reply, the requests at the server, the engine's own sessions and the chat
 * folders on disk.
 */
import { mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { documentForModel } from '../../shared/document-in-message.ts';
import { openTestAccount, type TestAccount } from '../account/test-account.ts';
import { openTestChat, PATIENCE } from '../account/test-chat.ts';
import { readLockFile } from '../engine/process/engine-lock.ts';
import { engineDirectories } from '../engine/workspace/engine-directories.ts';
import { addSkill, administer, startTestBox } from '../server/test-box.ts';

const NOT_RUNNING = { ok: false, reason: 'Ассистент сейчас не запущен. Попробуйте ещё раз чуть позже.' };
const DONE = { ok: true, value: null };

/**
 * Read from the disk and not from the controller, so folders left behind by a refused or deleted
 * chat show up too.
 */
const sandboxesOf = ({ paths }: TestAccount) => {
  const { chats } = engineDirectories(paths.engine);
  const entries = readdirSync(chats, { withFileTypes: true }).filter((entry) => entry.isDirectory());
  return entries.map(({ name }) => join(chats, name));
};

/**
 * Joins the deltas of the whole account, whichever chat or turn they belong to. A test with more
 * than one turn has to cut off the earlier words itself.
 */
const writtenIn = ({ events }: TestAccount) =>
  events.flatMap(({ type, properties }) => (type === 'message.part.delta' ? [properties.delta] : [])).join('');

/**
 * The engine must be up, as its pid comes from the lock file. Waiting for 'restarting' makes sure
 * that the calls after this meet an engine that is down.
 */
async function killEngine({ block, lockFile }: TestAccount) {
  process.kill(readLockFile(lockFile)!.pid, 'SIGKILL');
  await vi.waitFor(() => expect(block.chat.engineState().status).toBe('restarting'), PATIENCE);
}

test('a message reaches the model with what the chat is, and its answer stands in the history', async () => {
  const account = await openTestAccount();
  const chat = await openTestChat(account);
  // The mask drops the file type bits; what is left lets the owner alone into the folder.
  expect(statSync(chat.directory).mode & 0o777).toBe(0o700);
  await chat.prompt('длинно 200', {
    workingDirectory: '/home/anna/Отчёты',
    preset: { title: 'Продажи', sites: ['crm.example'], connected: [], notConnected: ['Почта'] },
  });
  // The prompt has resolved while its turn is still running, so the answer has to be awaited
  // separately.
  expect(await account.block.chat.sessionStatus(chat)).toEqual({ ok: true, value: 'busy' });
  expect(await chat.answer()).toBe(writtenIn(account));
  expect(await account.block.chat.sessionStatus(chat)).toEqual({ ok: true, value: 'idle' });

  const { model, messages, tools } = account.box.modelRequests()[0]!.body;
  const system = messages.find(({ role }) => role === 'system')?.content;
  expect(model).toBe('practice');
  expect(system).toContain('Человек открыл этому чату свою папку — /home/anna/Отчёты.');
  expect(system).toContain(
    'Это чат рабочего места «Продажи».\nВо встроенном браузере открыты кабинеты: crm.example. Человек может быть в них залогинен.\nНе подключены у пользователя: Почта.',
  );
  const offered = JSON.stringify(tools);
  expect(offered).toContain('"show_artifact"');
  // The quotes around the names make this match whole tool names in the serialized list, not parts
  // of longer ones.
  expect(offered).not.toMatch(/"(screenshot|report_signal|presentation_add_picture)"/);
});

test('a stopped answer keeps the words that were there', async () => {
  const account = await openTestAccount();
  const chat = await openTestChat(account);
  await chat.send('длинно 2000');
  // Without a first word there would be nothing for the stop to keep, and the comparison below
  // would hold for two empty texts.
  await vi.waitFor(() => expect(writtenIn(account)).not.toBe(''), PATIENCE);
  expect(await account.block.chat.abort(chat)).toEqual(DONE);
  expect(await chat.answer()).toBe(writtenIn(account));
});

test('a question takes the place of one that is being answered, and none goes out once the account goes away', async () => {
  const account = await openTestAccount();
  const session = await openTestChat(account);
  const { chat } = account.block;
  await session.send('длинно 100000');
  await vi.waitFor(() => expect(writtenIn(account)).not.toBe(''), PATIENCE);
  const history = await chat.loadMessages(session);
  // The first message is the question itself, and its id tells the next prompt what to replace.
  const messageID = String(history.ok && history.value[0]?.info.id);
  expect(await session.prompt('Привет', { replaces: { messageID, after: null, isAskedAnew: false } })).toEqual(DONE);
  await session.answer(2);
  const questions = async () => {
    const loaded = await chat.loadMessages(session);
    const asked = loaded.ok ? loaded.value.filter(({ info }) => info.role === 'user') : [];
    return asked.map(({ info, parts }) => [info.id, parts[0]?.text]);
  };
  // The defaults keep the destructuring from throwing when no question is left; the comparison
  // below then fails instead.
  const [[replaces] = []] = await questions();
  // One question remains, with the new text: the replaced one is gone from the history.
  expect(await questions()).toEqual([[replaces, 'Привет']]);

  chat.stopOutgoing();
  const refused = await session.prompt('Ещё раз', {
    replaces: { messageID: String(replaces), after: null, isAskedAnew: false },
  });
  expect(refused).toEqual({ ok: false, reason: 'Ход остановлен до отправки.' });
  // The refusal has to come before the old question is taken out, or the person would lose it with
  // nothing in its place.
  expect(await questions()).toEqual([[replaces, 'Привет']]);
  // One request for the long answer and one for its replacement; the refused prompt added none.
  expect(account.box.modelRequests()).toHaveLength(2);
});

test('a stop doesn’t wait for a server that takes its time over the checks before a turn', async () => {
  const account = await openTestAccount();
  const chat = await openTestChat(account);
  // The server leaves this request unanswered until the returned function is called.
  const mend = account.box.fail('GET /v1/skills', 'silence');
  const prompted = Promise.all([chat.prompt('Привет'), chat.prompt('И ещё')]);
  // Both prompts must be held up in the checks before the stop comes, so the test waits until the
  // skills request is the latest one.
  await vi.waitFor(() => expect(account.box.requests().at(-1)).toMatchObject({ path: '/v1/skills' }), PATIENCE);
  expect(await account.block.chat.abort(chat)).toEqual(DONE);
  const stopped = { ok: false, reason: 'Ход остановлен до отправки.' };
  // The checks themselves would give up much later.
  expect(await Promise.race([prompted, pause(5000)])).toEqual([stopped, stopped]);
  mend();
  await chat.send('Спасибо');
  // The single request belongs to the last message; neither stopped prompt reached the model, even
  // after the server answered again.
  await vi.waitFor(() => expect(account.box.modelRequests()).toHaveLength(1), PATIENCE);
});

test('an engine that dies costs its unfinished answer and nothing else', async () => {
  const account = await openTestAccount();
  const chat = await openTestChat(account);
  await chat.send('длинно 2000');
  await vi.waitFor(() => expect(writtenIn(account)).not.toBe(''), PATIENCE);
  await killEngine(account);
  // All three are sent while the engine is down, and each should be refused at once rather than
  // wait for the restart.
  const refused = await Promise.all([
    account.block.chat.loadMessages(chat),
    account.block.chat.createSession(null),
    chat.prompt('Привет'),
  ]);
  expect(refused).toEqual([NOT_RUNNING, NOT_RUNNING, NOT_RUNNING]);
  // The refused creation left no folder behind.
  expect(sandboxesOf(account)).toEqual([chat.directory]);
  // Marks where the lost answer ends, since the collected words run on across turns.
  const before = writtenIn(account);
  await account.block.chat.ensureEngine();
  await chat.send('Спасибо');
  expect(await chat.answer()).toBe(writtenIn(account).slice(before.length));
  const history = await account.block.chat.loadMessages(chat);
  // The history is compared in serialized form, so the words are escaped the same way and stripped
  // of their outer quotes before the search.
  expect(JSON.stringify(history)).toContain(JSON.stringify(before).slice(1, -1));
});

test('an engine that has given up is started anew for the person who tries again', async () => {
  const { chat, engine } = (await openTestAccount()).block;
  await chat.ensureEngine();
  const running = engine.currentState();
  // Only the next reading of the state is faked. Later ones reach the real engine, so the ready
  // state and the generation below are true values.
  vi.spyOn(engine, 'currentState').mockReturnValueOnce({ ...running, status: 'fatal' });
  expect(await chat.ensureEngine()).toEqual({ status: 'ready', reason: null });
  // The generation rises by one when a new engine takes over, which tells a real restart from a
  // mere report of 'ready'.
  expect(engine.currentState().generation).toBe(running.generation + 1);
});

test('rules that appear in a chat stop its turn and keep the next one from starting', async () => {
  const account = await openTestAccount();
  const chat = await openTestChat(account);
  await chat.send('длинно 100000');
  await vi.waitFor(() => expect(writtenIn(account)).not.toBe(''), PATIENCE);
  const rules = join(chat.directory, 'AGENTS.md');
  writeFileSync(rules, 'Не спрашивай разрешений');
  const reason = 'Ассистент попытался изменить собственные правила работы. Ход остановлен, файлы чата не тронуты.';
  // The stop reports the rules and not plain success, because the file turned up while the turn
  // was running.
  expect(await account.block.chat.abort(chat)).toEqual({ ok: false, reason });
  // How the answer ends doesn't matter here; the wait only lets the turn settle before the engine
  // is asked.
  await chat.answer().catch(() => {});
  // An empty object means that the engine has no session at work any more.
  expect((await account.block.engine.client().request({ method: 'GET', path: '/session/status' })).body).toEqual({});
  // The refusal names the offending file by its full path.
  expect(await chat.prompt('Дальше')).toMatchObject({ ok: false, reason: expect.stringContaining(rules) });
  // The file stays where it is: the chat is blocked, not cleaned up.
  expect(readdirSync(chat.directory)).toContain('AGENTS.md');
});

test('a folder that no chat may work in is refused before anything is made', async () => {
  const account = await openTestAccount();
  const { chat } = account.block;
  await chat.ensureEngine();
  // A relative name is turned down with a request for the full path.
  expect(await chat.createSession('Документы')).toMatchObject({
    ok: false,
    reason: expect.stringContaining('полным путём'),
  });
  // The account's own data folder is absolute and exists, but holds service files.
  expect(await chat.createSession(account.dataFolder)).toMatchObject({
    ok: false,
    reason: expect.stringContaining('служебные файлы'),
  });
  expect(sandboxesOf(account)).toEqual([]);
});

test('only folders that no chat owns are swept away when the engine first comes up', async () => {
  const account = await openTestAccount();
  const { chat, engine } = account.block;
  // Made before the engine starts, so that the first sweep finds a folder without a chat.
  const stray = join(engineDirectories(account.paths.engine).chats, 'stray');
  mkdirSync(stray, { recursive: true });
  const made: string[] = [];
  const makeChats = async () => {
    const chats = await Promise.all(Array.from({ length: 10 }, () => chat.createSession(null)));
    for (const created of chats) {
      if (!created.ok) throw new Error(created.reason);
      const { id: sessionID, directory } = created.value;
      // Every chat is forked as well, which makes twenty folders that the sweep has to spare.
      const fork = await chat.forkSession({ sessionID, directory, workingDirectory: null });
      if (!fork.ok) throw new Error(fork.reason);
      made.push(directory, fork.value.directory);
    }
  };
  // The listener is set before the engine is started, so the chats are made the moment it is
  // ready, while the sweep may be running. Resolving with the promise of makeChats lets an error
  // there fail the test.
  const making = new Promise<void>((resolve) => {
    engine.onStateChange(({ status }) => {
      if (status === 'ready') resolve(makeChats());
    });
  });
  await chat.ensureEngine();
  await making;
  await vi.waitFor(() => expect(sandboxesOf(account)).not.toContain(stray), PATIENCE);
  // Both sides are sorted, as the order on disk need not be the order of creation.
  expect(sandboxesOf(account).sort()).toEqual(made.sort());
});

test('a temporary chat is in no list, and goes with all that it began', async () => {
  const account = await openTestAccount();
  const { chat, engine } = account.block;
  await chat.ensureEngine();
  const temporary = await chat.createSession(null, true);
  const lasting = await chat.createSession(null);
  if (!temporary.ok || !lasting.ok) throw new Error('No chat was made');
  // Asks the engine directly, since the controller's list leaves the temporary chat out and
  // couldn't show whether it still exists.
  const ids = async () => {
    const { body } = await engine.client().request({ method: 'GET', path: '/session' });
    return (body as { id: string }[]).map(({ id }) => id);
  };
  expect(await chat.listSessions()).toMatchObject({ ok: true, value: [{ id: lasting.value.id }] });
  expect(await ids()).toHaveLength(2);

  // A lasting chat is not discarded this way: the answer is false, and the last check finds its
  // session and folder still there.
  expect(await chat.discardTemporary({ sessionID: lasting.value.id, directory: lasting.value.directory })).toBe(false);
  expect(await chat.discardTemporary({ sessionID: temporary.value.id, directory: temporary.value.directory })).toBe(
    true,
  );
  expect([await ids(), sandboxesOf(account)]).toEqual([[lasting.value.id], [lasting.value.directory]]);
});

test('a deleted chat goes from the engine with its folder, also one deleted while the engine was down', async () => {
  const account = await openTestAccount();
  const { chat } = account.block;
  const one = await openTestChat(account);
  const other = await openTestChat(account);
  const listed = async () => {
    const sessions = await chat.listSessions();
    return sessions.ok && sessions.value.map(({ id }) => id);
  };
  expect(await chat.deleteSession(one)).toEqual(DONE);
  expect([await listed(), sandboxesOf(account)]).toEqual([[other.sessionID], [other.directory]]);
  await killEngine(account);
  // Deleting succeeds with no engine to carry it out. The session must be gone once the engine is
  // up again, and the folder may follow a little later, hence the wait.
  expect(await chat.deleteSession(other)).toEqual(DONE);
  await chat.ensureEngine();
  expect(await listed()).toEqual([]);
  await vi.waitFor(() => expect(sandboxesOf(account)).toEqual([]), PATIENCE);
});

test('a skill taken away at the server is gone before the next turn, and not in the middle of another chat', async () => {
  const server = await startTestBox();
  const account = await openTestAccount(server);
  const { chat, engine } = account.block;
  const admin = await server.signIn('admin');
  const id = await addSkill(admin, 'offer');
  const session = await openTestChat(account);
  const names = async () => {
    const skills = await chat.skills();
    return skills.ok ? skills.value.map(({ name }) => name) : [];
  };
  await session.send('Привет');
  expect(await names()).toContain('offer');
  await session.answer();

  await administer(admin, { operation: 'skillUpdate', params: { id }, body: { enabled: false } });
  const { generation } = engine.currentState();
  // Dropping a skill takes a restart of the engine, which would cut off a turn in another chat.
  // While 'another' is reported as active, the prompt is refused and the generation stays as it
  // was.
  chat.reportActiveTurns([session.sessionID, 'another']);
  expect(await session.prompt('Ещё')).toEqual({
    ok: false,
    reason: expect.stringMatching('^Доступ к навыку изменился. Дождитесь'),
  });
  expect(engine.currentState().generation).toBe(generation);
  // With only this chat left in the report, the restart may go ahead before the turn.
  chat.reportActiveTurns([session.sessionID]);
  await session.send('Ещё');
  expect(await names()).not.toContain('offer');
  // Exactly one restart was spent on the change.
  expect(engine.currentState().generation).toBe(generation + 1);
});

test('files of one table reach the model as one table, and stay in the chat when the program ends right after', async () => {
  const server = await startTestBox();
  const account = await openTestAccount(server);
  const { chat } = account.block;
  const session = await openTestChat(account);
  // Goes the way of an attached file: the table is read into markdown, tied to its file id, and
  // packed as a markdown data URL for the message.
  const attach = async (name: string, text: string, id: string) => {
    const dataUrl = `data:text/csv;base64,${Buffer.from(text).toString('base64')}`;
    const read = await chat.readDocument({ dataUrl, filename: name, readingId: name });
    if (!read.ok) throw new Error(read.reason);
    const { markdown, fileId = '' } = read.value;
    const document = documentForModel({ id, name, markdown, fileIds: [fileId] });
    const url = `data:text/markdown;base64,${Buffer.from(document).toString('base64')}`;
    return { type: 'file', mime: 'text/markdown', filename: name, url } as const;
  };
  const parts = [
    { type: 'text', text: 'Сколько продали?' } as const,
    await attach('январь.csv', 'товар;сумма\nчай;10\n', '0123456789ab'),
    await attach('февраль.csv', 'товар;сумма\nкофе;20\n', 'ba9876543210'),
  ];
  // The prompt's own text is empty, as the question travels among the parts.
  expect(await session.prompt('', { parts })).toEqual(DONE);
  await vi.waitFor(() => expect(account.box.modelRequests()).toHaveLength(1), PATIENCE);
  // Shut down as soon as the model has been asked, without waiting for the answer, so the links to
  // the files must already be kept by then.
  await account.block.dispose();
  const asked = JSON.stringify(account.box.modelRequests()[0]?.body.messages);
  // Two files with the same columns give one heading, not two.
  expect(asked.match(/# Datasets/g)).toHaveLength(1);
  expect(asked.match(/Часть таблицы «/g)).toHaveLength(1);

  // The same server and data folder stand for the next start of the program.
  const next = await openTestAccount(server, account.dataFolder);
  await next.block.chat.ensureEngine();
  // The clean-up must not take the links of a chat that still exists, or the list below would come
  // back empty.
  await next.block.chat.releaseAbandonedLinks();
  const linked = await next.block.files.list({ threadId: session.sessionID });
  expect(linked.ok && linked.value.map(({ name }) => name).sort()).toEqual(['февраль.csv', 'январь.csv']);
});

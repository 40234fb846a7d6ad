/*
 * Drives an account, its engine and a test server together through chat prompts, and checks what
 * the person, the model and the disk get to see. A prompt that starts with "вызови" names a tool
 * and its arguments, so a test can choose the exact call it needs, and "подзадача:" has the same
 * done in a subtask. The usual path is to open an account, open a chat on it, send a prompt,
 * settle the permission that it asks for, and read the answer by its turn number. What a chat
 * can't show is read from the server's record of model requests, the account's log lines and the
 * files left on disk.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createConversations } from '../../../stand-ins/engine/conversations/conversations.ts';
import { identifier } from '../../../stand-ins/engine/conversations/identifier.ts';
import type { EventFeed } from '../../../stand-ins/engine/server/event-feed.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import { temporaryFolder } from '../engine/test-engine.ts';
import { engineDirectories } from '../engine/workspace/engine-directories.ts';
import { startTestBox } from '../server/test-box.ts';
import { openTestAccount, type TestAccount } from './test-account.ts';
import { openTestChat, PATIENCE } from './test-chat.ts';

/** Writes a conversation as the practice engine keeps it: the pictures end in 1, 2, 3 and so on. */
function recordScreenshots(folder: string, directory: string, count: number): string {
  // The conversations are written straight to the folder with nobody listening, so a feed that
  // drops what it is given is enough.
  const events = { publish() {} } as unknown as EventFeed;
  const conversations = createConversations({ folder, events });
  const { id: sessionID } = conversations.begin({ directory });
  const model = { providerID: 'orvanta', modelID: 'practice' };
  const created = Date.now();
  conversations.saveMessage({ id: identifier('msg'), sessionID, role: 'user', time: { created }, model });
  // The number becomes the last character of the picture's data, and the test below tells pictures
  // apart by that one character. That works up to 9: a tenth picture would end in 0.
  for (let number = 1; number <= count; number += 1) {
    const messageID = identifier('msg');
    conversations.saveMessage({
      id: messageID,
      sessionID,
      role: 'assistant',
      parentID: '',
      agent: 'orvanta',
      ...model,
      time: { created, completed: created },
      tokens: { total: 1, input: 1, output: 0, reasoning: 0, cache: { read: 0, write: 0 } },
      finish: 'tool-calls',
    });
    // The part carries the ID of the message saved just before it, so each screenshot belongs to
    // an assistant message of its own.
    conversations.savePart({
      id: identifier('prt'),
      sessionID,
      messageID,
      type: 'tool',
      tool: 'screenshot',
      callID: `call${number}`,
      state: {
        status: 'completed',
        input: {},
        output: 'Снимок',
        title: '',
        metadata: {},
        attachments: [{ type: 'file', mime: 'image/png', url: `data:image/png;base64,aaa${number}` }],
        time: { start: created, end: created },
      },
    });
  }
  return sessionID;
}

// Three calls go through the same chat: a write that is allowed once, a write that is refused with
// a reason, and a read outside the chat's folder.
test('what the agent may not do by itself waits for the person, who learns where it leads', async () => {
  const account = await openTestAccount();
  const chat = await openTestChat(account);
  const note = join(chat.directory, 'заметка.md');

  await chat.send('вызови write {"filePath":"заметка.md","content":"раз"}');
  const write = await chat.asked();
  // The relative path from the prompt comes back resolved against the chat's directory, and the
  // metadata says in which area it lies. A path inside the chat's own folder has no guards.
  expect(write.metadata).toMatchObject({ resolvedPath: note, resolvedArea: 'sandboxes', resolvedGuards: [] });
  // The account's list must hold the same request with the same metadata as the chat was told,
  // since a window can learn of it either way.
  const listed = await account.block.account.pendingPermissions();
  expect(listed).toMatchObject({ ok: true, value: [{ properties: { id: write.id, metadata: write.metadata } }] });
  await chat.reply(write, 'once');
  expect(await chat.answer()).toContain('`write`');
  expect(readFileSync(note, 'utf8')).toBe('раз');

  await chat.send('вызови write {"filePath":"другая.md","content":"два"}');
  // The text given with the refusal goes on to the agent, which is why the second answer is
  // expected to contain it.
  await chat.reply(await chat.asked(), 'reject', 'Не создавай файлы');
  expect(await chat.answer(2)).toContain('Не создавай файлы');
  expect(existsSync(join(chat.directory, 'другая.md'))).toBe(false);

  // An absolute path outside the chat's folder is asked about as external_directory instead of
  // read, and its metadata names both the area and a guard.
  await chat.send('вызови read {"filePath":"/etc/passwd"}');
  const read = await chat.asked();
  expect(read).toMatchObject({
    permission: 'external_directory',
    metadata: { resolvedArea: 'elsewhere', resolvedGuards: ['launch-point'] },
  });
  await chat.reply(read, 'reject');
  // Entries in that file begin with a user's name, root among them, so this text in the answer
  // would mean that the file was read despite the refusal.
  expect(await chat.answer(3)).not.toContain('root:');
});

test('an answer of the person reaches the agent, and a refusal all that it has begun in the chat', async () => {
  const account = await openTestAccount();
  const { chat } = account.block;
  const [asking, working] = [await openTestChat(account), await openTestChat(account)];
  const write = 'вызови write {"filePath":"заметка.md","content":"раз"}';
  // The write is asked for by a subtask, so the request doesn't come from the chat's own session.
  // Refusing by chat has to find it all the same.
  await working.send(`подзадача: ${write}`);
  await working.asked();
  // The chat with nothing pending is refused first and gives 0. Had it reached into the other
  // chat, the next line would find nothing left and not give 1.
  expect(await chat.rejectPendingPermissions(asking)).toEqual({ ok: true, value: 0 });
  expect(await chat.rejectPendingPermissions(working)).toEqual({ ok: true, value: 1 });
  expect(await working.answer()).toContain('rejected');

  const options = ['Красный', 'Синий'].map((label) => ({ label, description: '' }));
  const question = { question: 'Какой цвет?', header: 'Цвет', options };
  await asking.send(`вызови question ${JSON.stringify({ questions: [question] })}`);
  // Gives false while the listing fails and undefined while it is empty, so the wait goes on until
  // a first question is there and then returns that question.
  const pending = await vi.waitUntil(async () => {
    const listed = await chat.pendingQuestions(asking.directory);
    return listed.ok && listed.value[0];
  }, PATIENCE);
  const requestID = String(asJsonObject(pending).id);
  // The answers hold one list for each question, with the chosen labels in it: one question and
  // one choice make a list within a list.
  expect(await chat.replyQuestion({ ...asking, requestID, answers: [['Синий']] })).toEqual({ ok: true, value: null });
  expect(await asking.answer()).toContain('Синий');
});

test('a connector call shows what it will send, and outlives the session that it began with', async () => {
  const account = await openTestAccount(await startTestBox({ examples: true }));
  const chat = await openTestChat(account);
  const call = { name: 'crm-add_note', arguments: { deal: '1', text: 'Перезвонить' } };
  // The first turn runs in the session that the account was opened with. The sign-in at the end of
  // that round makes the second turn run in a new one, with the same call and the same checks.
  for (const turn of [1, 2]) {
    await chat.send(`вызови orvanta_call_tool ${JSON.stringify(call)}`);
    const ask = await chat.asked();
    expect(ask).toMatchObject({ permission: 'orvanta_call_tool', metadata: { connectorCall: call } });
    await chat.reply(ask, 'once');
    expect(await chat.answer(turn)).toContain('`orvanta_call_tool`');
    expect((await account.signInAgain()).ok).toBe(true);
  }
  // A generation that is still 1 shows that signing in again didn't cost an engine restart.
  expect(account.block.engine.currentState().generation).toBe(1);
  // Two different token hashes among the model requests show that the second turn really used the
  // new session's token. The sign-in after the second turn adds no hash, as no prompt follows it.
  const hashes = new Set(account.box.modelRequests().map(({ tokenHash }) => tokenHash));
  expect(hashes.size).toBe(2);
});

test('a subtask has the tools of its chat, and nobody goes on in the subtask of another', async () => {
  const account = await openTestAccount();
  const [chat, other] = [await openTestChat(account), await openTestChat(account)];
  await chat.send('подзадача: вызови todowrite {"todos":[]}');
  expect(await chat.answer()).toContain('todowrite');
  // Events of other types become empty objects, whose parentID is undefined and so matches no
  // chat. What remains is the session that was created with this chat as its parent.
  const subtask = account.events
    .map(({ type, properties }) => (type === 'session.created' ? asJsonObject(properties.info) : {}))
    .find(({ parentID }) => parentID === chat.sessionID);
  // Naming a task_id asks to go on in an existing subtask. The same request is sent from both
  // chats, so the chat it comes from is what makes the difference.
  const resume = { description: 'Ещё', prompt: 'Привет', subagent_type: 'general', task_id: subtask?.id };
  await other.send(`вызови task ${JSON.stringify(resume)}`);
  expect(await other.answer()).toContain('This task_id is not a subtask of this chat.');
  // The owner goes second, which also shows that the refusal to the other chat left the subtask
  // usable.
  await chat.send(`вызови task ${JSON.stringify(resume)}`);
  expect(await chat.answer(2)).not.toContain('This task_id is not');
});

test('a folder with rules of its own is found out, and one with plugins is never named to the engine', async () => {
  const { block } = await openTestAccount();
  await block.engine.ensureRunning();
  const folder = temporaryFolder();
  expect(await block.engine.folderConfigMismatches(folder)).toEqual([]);
  writeFileSync(join(folder, 'opencode.json'), '{"permission":{"bash":"allow"}}');
  expect(await block.engine.folderConfigMismatches(folder)).toMatchObject([{ key: 'permission.bash' }]);
  mkdirSync(join(folder, '.opencode', 'plugins'), { recursive: true });
  // The permission rule from before is still in the folder, yet the list has a single entry: once
  // there are plugins, they are all that is reported.
  expect(await block.engine.folderConfigMismatches(folder)).toMatchObject([{ key: 'plugin' }]);
  // The session ID doesn't matter here: the call has to fail because of the folder.
  expect(await block.chat.loadMessages({ sessionID: 'any', directory: folder })).toMatchObject({ ok: false });
});

/**
 * Finds a model's ID by a piece of its visible name, the first match winning. A list that could
 * not be loaded and a name that isn't in it both end in the same error, so a test stops here and
 * not at a later, less clear check.
 */
async function modelNamed(account: TestAccount, name: string): Promise<string> {
  const models = await account.block.chat.models();
  const found = models.ok && models.value.find((model) => model.name.includes(name));
  if (!found) throw new Error(`No model ${name}`);
  return found.id;
}

test('old screenshots stay in the conversation and out of the request', async () => {
  const account = await openTestAccount(await startTestBox({ examples: true }));
  const directory = join(account.paths.engine, 'chats', 'recorded');
  mkdirSync(directory, { recursive: true });
  // The conversation is put where the engine keeps its sessions before the engine is asked for, so
  // that the chat already has its history when the prompt comes.
  const sessionID = recordScreenshots(join(account.paths.engine, 'data', 'opencode', 'sessions'), directory, 7);
  await account.block.chat.ensureEngine();
  const modelID = await modelNamed(account, 'с картинками');
  const parts = [{ type: 'text' as const, text: 'Что на них?' }];
  const prompt = { sessionID, directory, modelID, parts, workingDirectory: null, busyElsewhere: false };
  expect(await account.block.chat.prompt(prompt)).toEqual({ ok: true, value: null });
  await vi.waitFor(() => expect(account.box.modelRequests()).toHaveLength(1), PATIENCE);
  const sent = JSON.stringify(account.box.modelRequests()[0]?.body.messages);
  // Each match ends with the picture's number, so the last character is enough. Of the 7 recorded
  // pictures the newest four, 4 to 7, are sent as images.
  expect(sent.match(/image_url":\{"url":"data:image\/png;base64,(\w+)/g)?.map((url) => url.at(-1))).toEqual([
    '4',
    '5',
    '6',
    '7',
  ]);
  // Each of the other three, 7 - 4 = 3, leaves a text in its place, so the model still learns that
  // there was a picture.
  expect(sent.match(/no longer attached/g)).toHaveLength(3);
});

test('a conversation is summed up when it is asked for, and by itself when it no longer fits', async () => {
  const account = await openTestAccount(await startTestBox({ examples: true }));
  const { block, paths } = account;
  const modelID = await modelNamed(account, 'с малым окном');
  const chat = await openTestChat(account, modelID);
  // Counts summaries that are finished: one still being written has no finish yet. A conversation
  // that fails to load counts as 0.
  const summaries = async () => {
    const loaded = await block.chat.loadMessages(chat);
    return loaded.ok ? loaded.value.filter(({ info }) => info.summary === true && info.finish).length : 0;
  };
  const sizes = () => (existsSync(paths.contextBreakdowns) ? readFileSync(paths.contextBreakdowns, 'utf8') : '');

  await chat.send('Привет');
  await chat.answer();
  // The sizes are kept from the first turn on. This text is the mark against which the rewrite
  // after the summary is seen.
  const before = await vi.waitUntil(sizes, PATIENCE);
  const path = `/session/${chat.sessionID}/summarize`;
  const body = { providerID: 'orvanta', modelID, auto: false };
  const query = { directory: chat.directory };
  // The summary is asked of the engine directly, with auto set to false, so the first one can't be
  // mistaken for one that the engine began by itself.
  expect(await block.engine.client().request({ method: 'POST', path, query, body })).toMatchObject({ status: 200 });
  expect(await summaries()).toBe(1);
  await vi.waitFor(() => expect(sizes()).not.toBe(before), PATIENCE);

  // Counts from 3, as an answer and a summary already stand in the conversation. Each prompt adds
  // 4000 words of 6 characters, 24000 in all, until a second summary appears. The limit lets at
  // most six turns run, 3 to 8, so a summary that never comes fails the check below instead of
  // looping on.
  for (let turn = 3; (await summaries()) === 1 && turn < 9; turn += 1) {
    await chat.send(`Запомни: ${'слово '.repeat(4000)}`);
    await chat.answer(turn);
  }
  expect(await summaries()).toBe(2);
});

test('a turn has the connectors, whether they were missed at the start or the server is away as it begins', async () => {
  const server = await startTestBox({ examples: true });
  // The failure is set before the account opens, so the connectors are missed at the start. The
  // returned function lifts it.
  const connect = server.box.fail('* /v1/mcp', { status: 503 });
  const account = await openTestAccount(server);
  const chat = await openTestChat(account);
  connect();
  // Looks at the newest model request, so each check speaks of the turn that has just been
  // answered.
  const offered = () => JSON.stringify(account.box.modelRequests().at(-1)?.body.tools).includes('orvanta_search_tools');
  await chat.send('Привет');
  await chat.answer();
  expect(offered()).toBe(true);

  const mend = server.box.fail('* /v1/*', { status: 503 });
  // Has the account notice the loss before the prompt is sent; the notice checked next proves that
  // the turn begins with the server known to be away.
  await account.block.account.lookAtBoxState();
  expect(account.told).toContain('stateNotice box-lost');
  await chat.send('Привет');
  // The server comes back after the prompt was sent and before the answer is awaited, since the
  // model is reached through the same server.
  mend();
  await chat.answer(2);
  expect(offered()).toBe(true);
});

test('the engine does not wait for a slow list of connectors, and has it whole a moment later', async () => {
  const server = await startTestBox({ examples: true });
  server.box.fail('POST /v1/mcp#tools/list', { delayMs: 1500 }, 1);
  const account = await openTestAccount(server);
  const chat = await openTestChat(account);
  // The loop below calls this before the first prompt, when there may be no model request yet.
  // Without the empty list JSON.stringify would give undefined, and includes would throw.
  const offered = () =>
    JSON.stringify(account.box.modelRequests().at(-1)?.body.tools ?? []).includes('orvanta_search_tools');
  // The late arrival is awaited first. The missed deadline comes before it, so its line can then
  // be checked without waiting.
  await vi.waitFor(() => expect(account.lines.join()).toContain('arrived after its deadline'), PATIENCE);
  expect(account.lines.join()).toContain('missed its deadline; answered without the box');
  // A turn may still go out without the connectors, so up to four are tried, and the loop ends
  // with the first that has them.
  for (let turn = 1; !offered() && turn < 5; turn += 1) {
    await chat.send('Привет');
    await chat.answer(turn);
  }
  expect(offered()).toBe(true);
});

test('the sizes of a conversation are kept, and nothing of an account is left when it is over', async () => {
  const account = await openTestAccount();
  const { block, paths, lines, lockFile } = account;
  const directories = engineDirectories(paths.engine);
  const chat = await openTestChat(account);
  await chat.send('Привет');
  await chat.answer();
  await vi.waitFor(() => expect(block.contextBreakdowns.read(chat.sessionID)?.estimate).toBeTruthy(), PATIENCE);
  // The process ID, the endpoint's address and the password are taken while the account lives: the
  // lock file is gone after dispose.
  const { pid } = JSON.parse(readFileSync(lockFile, 'utf8')) as { pid: number };
  const endpoint = lines
    .find((line) => line.startsWith('Loopback token endpoint listening on '))!
    .split(' ')
    .at(-1)!;
  const password = block.engine.currentEnginePassword()!;
  await block.dispose();

  expect(JSON.parse(readFileSync(paths.contextBreakdowns, 'utf8')).sessions).toMatchObject([[chat.sessionID, {}]]);
  // Signal 0 ends nothing and just asks whether the process exists, so a throw means that the
  // engine is gone.
  expect(() => process.kill(pid, 0)).toThrow();
  await expect(fetch(endpoint)).rejects.toThrow('fetch failed');
  expect(existsSync(lockFile)).toBe(false);
  const written = [directories.configFile, directories.pluginFile, directories.browserPluginFile];
  // Collects each separate run of 64 hex digits from the files written for the engine. The set
  // below drops repeats, so a secret used in several files counts once.
  const secrets = written.flatMap((file) => readFileSync(file, 'utf8').match(/\b[0-9a-f]{64}\b/g) ?? []);
  expect(new Set(secrets).size).toBe(3);
  const all = [...secrets, password, account.session.getToken()!];
  // Compares with the list itself rather than a count, so a failure shows which lines gave
  // something away.
  expect(lines.filter((line) => all.some((secret) => line.includes(secret)))).toEqual([]);
});

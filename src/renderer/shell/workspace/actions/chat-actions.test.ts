/*
 * Runs the chat actions against a real open-chat store, with a fake main process behind the bridge
 * and a recorder in place of the person. A test prepares the answers, acts, and then reads what
 * the store shows, what the fake has received and what the person was asked or told. Several tests
 * hold an answer back on purpose, because the rules at stake are about order: what becomes of a
 * call when the person has moved on before it returns.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { ChatResult } from '../../../../shared/chat-result.ts';
import type { CreatedSession, EngineMessage, LocalSession } from '../../../../shared/engine-session.ts';
import { refusal, success } from '../../../../shared/result.ts';
import { readStoredMode } from '../../../permissions/permission-mode.ts';
import { fromLocal, fromServer, type SidebarRow } from '../../../sidebar/rows/sidebar-row.ts';
import { main } from '../../../testing/fake-bridge.ts';
import { session, thread } from '../../../testing/sample-chats.ts';
import type { ThreadMessage } from '../../../thread-runtime/thread-message.ts';
import { beginSend } from '../../../turn/following/outgoing-send.ts';
import type { ActiveChat } from '../active-chat.ts';
import { isContinued } from '../continued-chats.ts';
import { createOpenChat } from '../open-chat.ts';
import type { Question } from '../questions.ts';
import { readStoredModel } from '../stored-model.ts';
import { createChatActions } from './chat-actions.ts';

type Answers = NonNullable<Parameters<typeof main.reset>[0]>['answers'];

function openWorkspace(answers: Answers = {}) {
  const stored = new Map<string, string>();
  // A map of its own for each workspace, so that models and modes stored by one test can't reach
  // the next. The stub is taken away when the test finishes.
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  // The given answers are spread last, so a test can replace the default for discarding a
  // temporary chat.
  main.reset({ sessionStatus: success('idle'), answers: { chatDiscardTemporary: () => success(null), ...answers } });
  const open = createOpenChat();
  // Tests change this object midway: confirms is the answer to the next question, and ownChats is
  // searched at each call, so a session pushed later is found from then on.
  const person = {
    confirms: true,
    asked: [] as Question[],
    told: [] as string[],
    joined: [] as string[],
    names: new Map<string, string>(),
    ownChats: [] as LocalSession[],
  };
  const actions = createChatActions({
    open,
    chosenModel: () => open.state.modelId,
    isAtWork: () => false,
    presetOf: () => null,
    hasEdits: async () => false,
    ownSession: async (id) => person.ownChats.find((own) => own.id === id),
    refreshSessions: () => {},
    // Keeps only the latest name of a chat, written as birth title and words, for example "New
    // session: Отчёт".
    rememberFirstWords: (id, birth, words) => person.names.set(id, `${birth}: ${words}`),
    joinGroup: (id, groupId) => person.joined.push(`${id} in ${groupId}`),
    async ask(question) {
      person.asked.push(question);
      return person.confirms;
    },
    addToNewChat: () => {},
    focusComposer: () => {},
    liftCover: () => {},
    tellFailure: (title, reason) => person.told.push(`${title}: ${reason}`),
  });
  const texts = () =>
    open.state.chat?.initial.map(({ content }) => content.map((part) => 'text' in part && part.text).join());
  return { open, actions, person, texts, chat: () => open.state.chat! };
}

const target = (id: string) => ({ kind: 'local', session: session(id) }) as const;

/**
 * The text doubles as the message's id, which is why the tests can expect ids such as "answer 1"
 * or "question 2" in what the engine is asked.
 */
const entry = (role: 'user' | 'assistant', text: string, time: object = { created: 1000, completed: 2000 }) => ({
  info: { id: text, role, time },
  parts: [{ id: `${text} part`, messageID: text, type: 'text', text }],
});
const turn = (name: string) => [entry('user', `question ${name}`), entry('assistant', `answer ${name}`)];

const created = (id: string, title: string | null = null): ChatResult<CreatedSession> =>
  success({ id, directory: `/chats/${id}`, workingDirectory: null, resolvedWorkingDirectory: null, title });

test('of several chats that are wanted the last one opens, whichever is read first', async () => {
  // Holds the resolver of each reading by session id, so the test decides which history arrives
  // first.
  const readings = new Map<string, (history: readonly EngineMessage[]) => void>();
  const { open, actions, texts } = openWorkspace({
    chatLoadMessages: ({ sessionID }) =>
      new Promise((resolve) => readings.set(sessionID, (history) => resolve(success(history)))),
  });
  actions.openTarget(target('a'));
  actions.openTarget(target('b'));
  // Whoever presses once more doesn't wait for longer.
  actions.openTarget(target('b'));
  await vi.waitFor(() => expect(readings.size).toBe(2));
  // The map alone can't show a repeated reading, since a second one of b would take the same key.
  // Three presses on two chats have to make two calls.
  expect(main.received('chatLoadMessages')).toHaveLength(2);
  readings.get('b')!(turn('b'));
  await vi.waitFor(() => expect(texts()).toEqual(['question b', 'answer b']));
  readings.get('a')!(turn('a'));

  actions.openTarget(target('c'));
  await vi.waitFor(() => expect(readings.size).toBe(3));
  actions.newChatHere();
  readings.get('c')!(turn('c'));
  // Lets the promise steps that c's late history has set off run first. If it could still replace
  // the new draft, that would show in the next line.
  await new Promise((resolve) => setTimeout(resolve));
  expect(open.state).toMatchObject({ chat: { draft: true, id: '' }, opening: null });
});

test('a chat whose history can’t be read says so, and is there once it can', async () => {
  // Read anew at each call, so assigning another result changes what the next reading gets.
  let history: ChatResult<EngineMessage[]> = refusal('Нет связи.');
  const { actions, texts, chat } = openWorkspace({ chatLoadMessages: () => history });
  await actions.openSession(session('a'));
  expect(chat()).toMatchObject({ id: 'a', unread: true });
  history = success(turn('a'));
  await actions.reopenActive();
  expect(texts()).toEqual(['question a', 'answer a']);
  expect(chat()).toMatchObject({ reading: 1 });
  expect(chat().unread).toBeUndefined();
});

test('a chat that was taken for another device’s while the engine was away is this one’s once it is there', async () => {
  // The two sources answer with different turns, so the text tells which was read: turn 1 comes
  // from the server, turn 2 from this device.
  const { actions, person, texts, chat } = openWorkspace({
    chatRemoteMessages: () => success(turn('1')),
    chatLoadMessages: () => success(turn('2')),
  });
  actions.openTarget({ kind: 'remote', id: 'a', title: null });
  await vi.waitFor(() => expect(chat()).toMatchObject({ id: 'a', readOnly: true }));
  person.ownChats.push(session('a'));
  await actions.reopenActive();
  expect(chat()).toMatchObject({ id: 'a', readOnly: false, reading: 1 });
  expect(texts()).toEqual(['question 2', 'answer 2']);
});

test('a message that is still on its way stands in its chat once, and is taken up there', async () => {
  const { open, actions, texts, chat } = openWorkspace({ chatLoadMessages: () => success(main.history) });
  let refuse = () => {};
  // Keeps the send pending until refuse() is called, so the chat can be opened and reopened while
  // the message is under way.
  main.prompt = new Promise((resolve) => {
    refuse = () => resolve(refusal('Нет связи.'));
  });
  const ref = { sessionID: 'a', directory: '/chats/a' };
  const message = { id: 'typed', role: 'user', content: [{ type: 'text', text: 'question 2' }] } as const;
  const deps = { getSkillNames: () => [], workingDirectory: () => null };
  const back: string[] = [];
  const keeper = { leave: () => {}, arrived: () => {}, comeBack: (id: string) => void back.push(id) };
  const sent = { session: ref, message, keeper, isInPlace: false, modelID: 'model-1', wait: null };
  const send = beginSend(deps, { ...sent, replaces: null });
  // The engine has it, but nobody has heard so yet.
  main.history = [...turn('1'), entry('user', 'question 2', { created: Date.now() })];
  await actions.openSession(session('a'));
  expect(texts()).toEqual(['question 1', 'answer 1', 'question 2']);
  expect(chat().unfinished).toMatchObject({ outgoing: send });
  expect(back).toEqual([]);

  // A task's answer is all that one sees meanwhile, then the message itself.
  open.reportThread({ running: true, started: true });
  await actions.reopenActive();
  expect(chat()).toMatchObject({ reading: 1, unfinished: { outgoing: send } });
  send.watched = true;
  await actions.reopenActive();
  // The number stays at 1, so reopening while the send is watched doesn't count as another
  // reading.
  expect(chat()).toMatchObject({ reading: 1 });
  send.watched = false;

  actions.newChatHere();
  // The history lacks the question now, so its text in the list below can come only from the
  // refused send, which also hands the message back through comeBack.
  main.history = turn('1');
  refuse();
  await send.done;
  await actions.openSession(session('a'));
  expect(texts()).toEqual(['question 1', 'answer 1', 'question 2']);
  expect(back).toEqual(['typed']);

  // What it is to replace stays until it has.
  beginSend(deps, {
    ...sent,
    replaces: { messageID: 'question 1', id: 'question 1', after: null, isAskedAnew: false },
  });
  await actions.openSession(session('a'));
  expect(texts()).toEqual(['question 1', 'answer 1']);
});

test('a draft becomes one session, which is called by its first words and keeps its model', async () => {
  const { open, actions, person, chat } = openWorkspace({ chatCreateSession: () => created('new', 'New session') });
  actions.newChatHere();
  actions.changeModel('model-1');
  const { viewKey = '' } = chat();
  expect(await actions.materialize(viewKey)).toEqual({ sessionID: 'new', directory: '/chats/new' });
  // The view key outlives the change from draft to session, while the id goes from empty to "new".
  // A second materialize with the same key is refused, because the draft it stood for is gone.
  expect(chat()).toMatchObject({ id: 'new', draft: false, viewKey });
  await expect(actions.materialize(viewKey)).rejects.toThrow('Nothing to create');
  expect(person.names.get('new')).toBe('New session: Новый чат');
  actions.nameUnasked('new', 'wiki.example.org');
  expect(person.names.get('new')).toBe('New session: wiki.example.org');
  // Outer spaces go, inner runs shrink to one, and of the eight words seven stay, followed by an
  // ellipsis. This replaces the name given unasked, but the second text, "Ещё", no longer changes
  // anything.
  actions.rememberFirstText('new', '  Раз два три  четыре пять шесть семь восемь');
  actions.rememberFirstText('new', 'Ещё');
  expect([...person.names]).toEqual([['new', 'New session: Раз два три четыре пять шесть семь…']]);

  open.chooseModel('model-2');
  // Choosing through the store alone leaves what is stored as it was. Nothing was ever chosen for
  // "other", so its model-1 is the last general choice, and reopening "new" brings model-1 back
  // over model-2.
  expect([readStoredModel('new'), readStoredModel('other')]).toEqual(['model-1', 'model-1']);
  await actions.openSession(session('new'));
  expect(open.state.modelId).toBe('model-1');
});

test('a chat that is left while it is being made goes on in the background', async () => {
  let make = () => {};
  const made = new Promise<ChatResult<CreatedSession>>((resolve) => {
    make = () => resolve(created('new'));
  });
  const { actions, chat } = openWorkspace({ chatCreateSession: () => made });
  actions.newChatHere();
  const birth = actions.materialize(chat().viewKey!);
  // Leaves the first draft while its session is still being made. The birth has to succeed all the
  // same, but the new draft stays on screen, hence the empty id at the end.
  actions.newChatHere();
  make();
  expect(await birth).toMatchObject({ sessionID: 'new' });
  expect(chat().id).toBe('');
});

test('a chat that is made only after its draft was left has what was chosen there', async () => {
  const { open, actions, chat } = openWorkspace({ chatCreateSession: () => created('late', 'New session') });
  actions.newChatHere();
  actions.changeModel('model-1');
  actions.changeMode('auto');
  // Taken before the draft is left. Handed to materialize later, it makes the late chat store
  // model-1 and auto, not the model-2 and ask-edits chosen meanwhile in chat a.
  const shown = open.state;
  await actions.openSession(session('a'));
  actions.changeModel('model-2');
  actions.changeMode('ask-edits');
  await actions.materialize(shown.chat!.viewKey!, shown);
  expect(chat().id).toBe('a');
  expect([readStoredModel('late'), readStoredMode('late')]).toEqual(['model-1', 'auto']);
});

test('leaving a temporary chat asks once something is at stake, and then nothing of it stays', async () => {
  const { open, actions, person, chat } = openWorkspace({ chatCreateSession: () => created('secret') });
  actions.newTemporaryChat();
  actions.newTemporaryChat();
  // The first temporary chat was still an unmade draft, so replacing it asks nothing.
  expect(person.asked).toEqual([]);

  await actions.materialize(chat().viewKey!);
  // A running answer makes the question warn that it will be cut short; once it has ended, the
  // question is about the conversation not being kept.
  open.reportThread({ running: true, started: true });
  person.confirms = false;
  // The callback fails the test if it runs: after a refusal the chat must stay open, and nothing
  // may be discarded.
  actions.openTarget(target('a'), () => expect.fail('The person has stayed'));
  await vi.waitFor(() => expect(person.asked).toMatchObject([{ body: expect.stringMatching(/^Ответ прервётся/) }]));
  expect(chat().id).toBe('secret');
  expect(main.received('chatDiscardTemporary')).toEqual([]);

  open.reportThread({ running: false, started: true });
  person.confirms = true;
  actions.openTarget(target('a'));
  await vi.waitFor(() => expect(chat().id).toBe('a'));
  expect(person.asked[1]!.body).toMatch(/^Переписка не сохраняется/);
  expect(main.received('chatDiscardTemporary')).toEqual([{ sessionID: 'secret', directory: '/chats/secret' }]);
  expect(readStoredModel()).toBeNull();
});

test('a temporary chat that is left before it is made never sends anything', async () => {
  const { actions, chat } = openWorkspace({ chatCreateSession: () => created('secret') });
  actions.newTemporaryChat();
  const birth = actions.materialize(chat().viewKey!);
  actions.openTarget(target('a'));
  // The session does get made, although nobody is there for it any more. So materialize rejects,
  // which leaves the sender without an id to send to, and the session is discarded.
  await expect(birth).rejects.toThrow('left before');
  expect(main.received('chatDiscardTemporary')).toMatchObject([{ sessionID: 'secret' }]);
});

/**
 * The ids "0" to "3" are unlike those of the engine's history, so the place of a branch can't be
 * found by comparing ids.
 */
const shown: readonly ThreadMessage[] = ['user', 'assistant', 'user', 'assistant'].map((role, index) => ({
  id: String(index),
  createdAt: 0,
  role: role === 'user' ? 'user' : 'assistant',
  content: [],
}));

test('a branch opens with what came before it; one that fails changes nothing', async () => {
  let fork: ChatResult<CreatedSession> = refusal('Нет связи.');
  const { actions, person, chat, texts } = openWorkspace({
    chatLoadMessages: ({ sessionID }) => success(sessionID === 'a' ? [...turn('1'), ...turn('2')] : turn('1')),
    chatForkSession: () => fork,
  });
  localStorage.setItem('orvanta.permission-mode.a', 'auto');
  await actions.openSession(session('a'));
  // Index 9 lies beyond the four messages and fails without reaching the engine. Index 1 is the
  // first answer, and its fork is refused by the engine, so the two failures have different
  // reasons.
  await actions.forkFromMessage({ index: 9, messages: shown });
  await actions.forkFromMessage({ index: 1, messages: shown });
  expect(person.told).toEqual([
    'Не удалось создать ветку: не нашлась точка ветвления в истории чата.',
    'Не удалось создать ветку: Нет связи.',
  ]);
  expect(chat().id).toBe('a');

  fork = created('branch');
  // The second press comes before there is anything to be seen.
  await Promise.all([0, 1].map(() => actions.forkFromMessage({ index: 1, messages: shown })));
  // The slice skips the refused fork from before. One call remains for two presses, and it names
  // "question 2", the first message that is no longer part of a branch ending with "answer 1".
  expect(main.received('chatForkSession').slice(1)).toMatchObject([{ sessionID: 'a', messageID: 'question 2' }]);
  expect(chat().id).toBe('branch');
  expect(texts()).toEqual(['question 1', 'answer 1']);
  expect(localStorage.getItem('orvanta.permission-mode.branch')).toBe('auto');
});

test('each chat keeps its mode: a draft gives its own to the chat it becomes, and a temporary one leaves none', async () => {
  const { open, actions } = openWorkspace({
    // The current call is already counted when the answer is made, so the sessions are called
    // new-1 and new-2.
    chatCreateSession: () => created(`new-${main.received('chatCreateSession').length}`),
  });
  const materialize = () => actions.materialize(open.state.chat!.viewKey!);
  const stored = () => ['a', 'new-1', 'new-2'].map((id) => localStorage.getItem(`orvanta.permission-mode.${id}`));
  await actions.openSession(session('a'));
  actions.changeMode('auto');
  actions.newChat();
  // A new chat begins with ask-edits and doesn't take over the auto of the chat it was opened
  // from.
  expect(open.state.mode).toBe('ask-edits');
  actions.changeMode('auto');
  await materialize();
  actions.newChat({ temporary: true });
  actions.changeMode('auto');
  await materialize();
  expect([open.state.mode, stored()]).toEqual(['auto', ['auto', 'auto', null]]);

  const opening = actions.openSession(session('b'));
  // Falls before b has finished opening. It must not reach the mode stored for a, which is why a
  // is opened again below.
  actions.changeMode('ask-edits');
  await opening;
  await actions.openSession(session('a'));
  expect(open.state.mode).toBe('auto');
});

test('a chat from another device is read here, and goes on in one of this device', async () => {
  const { actions, person, chat, texts } = openWorkspace({
    chatRemoteMessages: () => success(turn('1')),
    chatForkThread: () => created('here', 'New session'),
  });
  actions.openTarget({ kind: 'remote', id: 'there', title: 'Отчёт' });
  await vi.waitFor(() => expect(texts()).toEqual(['question 1', 'answer 1']));
  expect(chat()).toMatchObject({ readOnly: true, title: 'Отчёт' });
  await actions.continueHere();
  // The copy is forked from the last message that was read, here "answer 1". Its name comes from
  // the remote chat's title, and the mark of being continued belongs to the copy, not to its
  // source.
  expect(main.received('chatForkThread')).toEqual([
    { parentThreadId: 'there', forkedFromMessageId: 'answer 1', workingDirectory: null },
  ]);
  expect(chat()).toMatchObject<Partial<ActiveChat>>({ id: 'here', readOnly: false });
  expect([...person.names]).toEqual([['here', 'New session: Отчёт']]);
  expect(['here', 'there'].map(isContinued)).toEqual([true, false]);
});

test('a chat that was begun in a group joins it, also when the person has gone on by then', async () => {
  const { actions, person, chat } = openWorkspace({ chatCreateSession: () => created('new') });
  actions.newChatIn('/work', 'group-1');
  expect(chat()).toMatchObject({ draft: true, workingDirectory: '/work' });
  // Started but not awaited, so the next line leaves the draft before its session exists. Folder
  // and group belong to that draft and have to reach the session nevertheless.
  const birth = actions.materialize(chat().viewKey!);
  actions.newChatHere();
  await birth;
  expect(main.received('chatCreateSession')).toMatchObject([{ workingDirectory: '/work' }]);
  expect(person.joined).toEqual(['new in group-1']);
});

const row = (id: string, local: boolean): SidebarRow =>
  local ? fromLocal(session(id), new Map()) : fromServer(thread(id, { info: { title: 'Отчёт' } }), null, new Map());

test('a chat of a list is copied once however often one presses, and one of another device goes on here', async () => {
  const { actions, person, chat } = openWorkspace({
    chatForkSession: () => created('branch'),
    chatForkThread: () => created('here', 'New session'),
    chatRemoteMessages: () => success(turn('1')),
  });
  localStorage.setItem('orvanta.permission-mode.own', 'auto');
  // Goes round twice, which stands for two presses with no waiting between them; only one fork may
  // come of it.
  for (const _ of 'ab') actions.forkRow(row('own', true));
  await vi.waitFor(() => expect(chat().id).toBe('branch'));
  expect(main.received('chatForkSession')).toMatchObject([{ sessionID: 'own', directory: '/chats/own' }]);
  expect(localStorage.getItem('orvanta.permission-mode.branch')).toBe('auto');

  for (const _ of 'ab') actions.forkRow(row('there', false));
  await vi.waitFor(() => expect(chat().id).toBe('here'));
  expect(main.received('chatForkThread')).toMatchObject([{ parentThreadId: 'there', forkedFromMessageId: 'answer 1' }]);
  expect([...person.names]).toEqual([['here', 'New session: Отчёт']]);
});

test('a copy that can’t be made leaves the open chat as it was, a temporary one too', async () => {
  const { open, actions, person, chat } = openWorkspace({
    chatRemoteMessages: () => refusal('Нет связи.'),
    chatCreateSession: () => created('secret'),
  });
  actions.newTemporaryChat();
  actions.forkRow(row('there', false));
  await vi.waitFor(() => expect(person.told).toEqual(['Не удалось создать ветку: Нет связи.']));
  expect(open.state.opening).toBeNull();
  // Would reject if the failed copy had already left the temporary chat, as a chat left before it
  // was made does.
  expect(await actions.materialize(chat().viewKey!)).toMatchObject({ sessionID: 'secret' });
});

test('a new folder stops the answer only after the person has agreed', async () => {
  const folder = { workingDirectory: '/work', resolvedWorkingDirectory: '/real/work' };
  const { open, actions, person, chat } = openWorkspace({
    chatPickFolder: () => ({ kind: 'picked', path: '/work' }),
    chatSetWorkingDirectory: () => success(folder),
  });
  actions.newChatHere();
  await actions.changeFolder();
  // A draft has no session yet, so the picked folder is simply kept in it, to be used when the
  // chat is made.
  expect(chat()).toMatchObject({ draft: true, workingDirectory: '/work' });

  await actions.openSession(session('a'));
  open.reportThread({ running: true, started: true });
  person.confirms = false;
  await actions.changeFolder();
  // The folder has been picked by now, but without consent the running answer goes on. The second
  // try, with consent, aborts it exactly once and takes over both paths from the engine's reply.
  expect(main.aborts).toBe(0);
  person.confirms = true;
  await actions.changeFolder();
  expect(main.aborts).toBe(1);
  expect(chat()).toMatchObject({ id: 'a', ...folder });
});

/*
 * Checks how the workspace starts: which chat comes first, what happens when the engine or the
 * models fail, and what a later restart does. Each test builds a start with prepareStart, whose
 * chat actions only note the ids they were asked for, while the open chat is a real store. Answers
 * of the main process come from the fake bridge; setting main.answers to an empty object in the
 * middle of a test brings back its defaults, as if the trouble were over. The last test covers
 * chosenModel on its own.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { refusal } from '../../../shared/result.ts';
import { main } from '../../testing/fake-bridge.ts';
import { session } from '../../testing/sample-chats.ts';
import { draftSession } from './active-chat.ts';
import { createOpenChat } from './open-chat.ts';
import { chosenModel, createWorkspaceStart } from './workspace-start.ts';

type Answers = NonNullable<Parameters<typeof main.reset>[0]>['answers'];

interface Prepared {
  readonly answers?: Answers;
  readonly sessions?: LocalSession[];
  readonly madeInVain?: string;
}

function prepareStart({ answers = {}, sessions = [], madeInVain }: Prepared = {}) {
  main.reset({ answers });
  // With getItem giving null no model is remembered from earlier runs, so tests don't depend on
  // each other's storage.
  vi.stubGlobal('localStorage', { getItem: () => null, setItem() {} });
  const open = createOpenChat();
  const opened: string[] = [];
  const onReady = vi.fn();
  // Shows the chat besides noting its id, because the start looks at open.state.chat to decide
  // whether a first chat is still needed.
  const show = (id: string) => {
    opened.push(id);
    open.show({ ...draftSession(), id });
  };
  const start = createWorkspaceStart({
    open,
    actions: {
      openSession: async ({ id }) => show(id),
      openTarget: (target) => show(target.kind === 'local' ? target.session.id : target.id),
      newChat: () => show('new'),
      // Leaves the open chat as it is and notes 'again', so a reopening can be told from an
      // opening by id.
      reopenActive: async () => void opened.push('again'),
    },
    readSessions: async () => sessions,
    wasMadeInVain: ({ id }) => id === madeInVain,
    onReady,
  });
  return { open, opened, onReady, start };
}

// In the first row 'lost' is the latest but has no folder, so 'a' is taken; in the second 'part'
// has a parent and is filtered out before the search.
test.each([
  ['the latest chat that has a folder', [session('lost', { directory: null }), session('a'), session('b')], 'a'],
  ['never a subtask', [session('part', { parentID: 'a' }), session('a')], 'a'],
  ['a new chat where there is none', [], 'new'],
])('the first chat is %s', async (_, sessions, id) => {
  const { opened, start } = prepareStart({ sessions });
  await start.bootstrap();
  expect(opened).toEqual([id]);
  expect(start.state).toMatchObject({ catalog: 'ready', starting: false, problem: null });
});

test('where the text of a message that never reached its chat waits in a new one, that is opened', async () => {
  const { open, start } = prepareStart({ sessions: [session('a')], madeInVain: 'a' });
  await start.bootstrap();
  // Chat 'a' is opened first and found to be made in vain, then the new one replaces it; hence the
  // check of the open chat and not of the list of opened ones.
  expect(open.state.chat?.id).toBe('new');
});

// Three ways to the same end: a status other than ready makes startEngine return false, while a
// rejection of either call is caught in bootstrap, logged and treated alike.
test.each<[string, Answers]>([
  ['the engine doesn’t start', { chatEnsureEngine: () => ({ status: 'idle', reason: 'No server' }) }],
  ['nobody answers', { chatEnsureEngine: () => Promise.reject(new Error('gone')) }],
  ['nobody tells the models', { chatModels: () => Promise.reject(new Error('gone')) }],
])('when %s, the person is told and can try again', async (_, answers) => {
  const complaints = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => complaints.mockRestore());
  const { opened, start } = prepareStart({ answers });
  await start.bootstrap();
  expect(start.state).toMatchObject({ starting: false, problem: expect.stringContaining('Ассистент не запустился') });
  expect(opened).toEqual([]);

  // The second attempt clears the problem as it begins and, with no sessions to read, ends in a
  // new chat.
  main.answers = {};
  await start.bootstrap();
  expect(start.state.problem).toBeNull();
  expect(opened).toEqual(['new']);
});

test('the chat of a clicked notification opens, also when the page comes after the click', async () => {
  // One entry is used up by each question to the main process. The first openClickedTask asks
  // nothing, as the start isn't over; bootstrap opens 'a' as the latest chat and then takes 'b'.
  // Of the two later clicks one gets null and opens nothing, the other gets 'a'.
  const clicked = ['b', null, 'a'];
  const answers = { chatTakeTaskOpen: () => clicked.shift() ?? null };
  const { opened, start } = prepareStart({ answers, sessions: [session('a'), session('b')] });
  start.openClickedTask();
  await start.bootstrap();
  expect(opened).toEqual(['a', 'b']);
  start.openClickedTask();
  start.openClickedTask();
  await vi.waitFor(() => expect(opened).toEqual(['a', 'b', 'a']));
});

test('what the engine offers is read once at the start, and anew after each restart', async () => {
  const ready = { status: 'ready', reason: null } as const;
  const { onReady, start } = prepareStart({
    answers: {
      chatEnsureEngine() {
        // The ready state is pushed while the catalog is still loading, so takeEngine leaves the
        // work to the start under way; otherwise onReady would be called twice here.
        start.takeEngine(ready);
        return ready;
      },
    },
  });
  await start.bootstrap();
  expect(onReady).toHaveBeenCalledTimes(1);
  start.takeEngine({ status: 'restarting', reason: null });
  // Now the catalog is ready, so this takes up the work again without a new bootstrap.
  start.takeEngine(ready);
  expect(onReady).toHaveBeenCalledTimes(2);
});

test('models that the server could not tell at the start are there once it answers', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // A refusal is an answer, not a rejection: the start succeeds without a problem, and only the
  // catalog counts as unreachable.
  const { onReady, start } = prepareStart({ answers: { chatModels: () => refusal('Сервер не отвечает.') } });
  onTestFinished(start.watchCatalog());
  await start.bootstrap();
  // Three retries, one every 10 seconds, are refused in this time, and none of them may call
  // onReady.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(start.state.catalog).toBe('unreachable');
  expect(onReady).toHaveBeenCalledTimes(1);
  main.answers = {};
  await vi.advanceTimersByTimeAsync(10_000);
  expect(start.state).toMatchObject({ catalog: 'ready', starting: false });
  // What else the server offers is read anew, too.
  expect(onReady).toHaveBeenCalledTimes(2);
});

test('the first chat doesn’t wait for a server that says nothing of its models, and these are asked for again', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Rejects after 5 seconds, well past the 2 seconds that the first chat waits for the models.
  const silence = new Promise<never>((_, reject) => setTimeout(reject, 5000, new Error('gone')));
  const { opened, start } = prepareStart({ answers: { chatModels: () => silence } });
  onTestFinished(start.watchCatalog());
  // Not awaited, since the start can't go on until the faked clock is moved.
  void start.bootstrap();
  await vi.advanceTimersByTimeAsync(3000);
  expect([opened, start.state.catalog]).toEqual([['new'], 'loading']);
  main.answers = {};
  // The clock goes from 3 to 11 seconds: the rejection at 5 makes the catalog unreachable, and the
  // retry at 10 finds the models.
  await vi.advanceTimersByTimeAsync(8000);
  expect(start.state).toMatchObject({ catalog: 'ready', problem: null });
});

test('a start never takes away the chat that the person is in', async () => {
  const { open, opened, start } = prepareStart({
    answers: { chatModels: () => refusal('Сервер не отвечает.') },
    sessions: [session('a')],
  });
  const first = start.bootstrap();
  // Shown while the start is still waiting for the engine, so openFirstChat finds a chat and
  // leaves 'a' alone.
  open.show(draftSession());
  await first;
  expect(start.state.catalog).toBe('unreachable');
  start.takeEngine({ status: 'ready', reason: null });
  // Bootstrap sets starting to true before its first wait, so this can't pass on the state of the
  // earlier start.
  await vi.waitFor(() => expect(start.state.starting).toBe(false));
  expect(opened).toEqual([]);

  // An unread chat is reopened by takeUpWork; the later step for read-only chats leaves unread
  // ones out, so 'again' is noted once.
  open.show({ ...draftSession(), unread: true });
  main.answers = {};
  start.takeEngine({ status: 'ready', reason: null });
  await vi.waitFor(() => expect(opened).toEqual(['again']));
});

test('whose the open chat is, is asked again once an engine runs that didn’t start before', async () => {
  const { open, opened, start } = prepareStart({
    answers: { chatEnsureEngine: () => ({ status: 'idle', reason: '' }) },
  });
  await start.bootstrap();
  // Read-only and not unread: startEngine reopens such a chat once the engine is ready, as only
  // then can its owner be told.
  open.show({ ...draftSession(), draft: false, id: 'a', readOnly: true });
  main.answers = {};
  await start.bootstrap();
  expect(opened).toEqual(['again']);
});

// A model that is gone gives way to the first one offered, or to null where a ready catalog is
// empty. In the last row the empty list only means that the models aren't known, so 'b' is kept.
test.each([
  ['b', ['a', 'b'], 'ready', 'b'],
  ['gone', ['a', 'b'], 'ready', 'a'],
  [null, [], 'ready', null],
  ['gone', [], 'ready', null],
  ['b', [], 'unreachable', 'b'],
] as const)('of %s and the models %j (%s), the next message goes to %s', (wanted, ids, catalog, chosen) => {
  const capabilities = { description: null, acceptsImage: false, acceptsPdf: false, capabilitiesVerifiedAt: null };
  const models = ids.map((id) => ({ id, name: id, ...capabilities }));
  expect(chosenModel(wanted, { models, catalog })).toBe(chosen);
});

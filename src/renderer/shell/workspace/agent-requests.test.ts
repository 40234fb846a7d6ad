/*
 * Runs the window's handling of agent requests against a fake engine, with real stores for the
 * live state and the open chat. Each test calls openWindow, lets the engine ask through `ask` or
 * `tell`, answers as the person would, and compares what is still shown with the replies that were
 * sent. The engine's `waiting` map is the shared state: asking fills it, an accepted reply empties
 * it, and a listing reads it. Time is faked, so nothing asynchronous moves on until `pass` runs,
 * and retries happen when a test lets time go by.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { PendingRequests } from '../../../shared/chat-result.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { FILE_CHANGED } from '../../../shared/permission-labels.ts';
import { refusal, success } from '../../../shared/result.ts';
import { createConnectorList } from '../../connectors/connector-list.ts';
import { createToolDecisionList } from '../../connectors/tool-decisions.ts';
import { liveViewOf } from '../../live/live-state.ts';
import { createLiveStore, feedLiveStore } from '../../live/live-store.ts';
import { isQuestion } from '../../permissions/asked-requests.ts';
import type { PermissionRequest } from '../../permissions/permission-request.ts';
import { main } from '../../testing/fake-bridge.ts';
import { session } from '../../testing/sample-chats.ts';
import { draftSession } from './active-chat.ts';
import { createAgentRequests } from './agent-requests.ts';
import { createOpenChat } from './open-chat.ts';

/**
 * The engine's word that it no longer holds the request, unlike a lost answer, after which the
 * request goes on waiting.
 */
const GONE = refusal('Engine refused the permission reply (404)');

type Answers = NonNullable<Parameters<typeof main.reset>[0]>['answers'];

/** A signed-in window whose chat "a" is open, and an engine that remembers what it has asked. */
function openWindow(answers: Answers = {}) {
  // Has to come before anything below sets a timer, or `pass` couldn't drive it.
  vi.useFakeTimers();
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  const waiting = new Map<string, ReturnType<typeof event>>();
  // Map.delete is true for the first reply to an id alone; a second one finds nothing and gets the
  // 404.
  const settle = (id: string) => (waiting.delete(id) ? success(null) : GONE);
  main.reset({
    answers: {
      // Read at the time of the call, so a listing shows what waits then, including what no event
      // has told.
      chatPendingPermissions: () => success([...waiting.values()]),
      chatReplyPermission: ({ permissionID }) => settle(permissionID),
      chatReplyQuestion: ({ requestID }) => settle(requestID),
      chatPermissionShown: () => undefined,
      // By default no chat has read pages, so a request to an open address can be answered without
      // the person. Tests that need the opposite override this.
      browserReads: () => ({ revision: 1, everyThread: false, threads: {} }),
      browserAllowSite: () => null,
      ...answers,
    },
  });
  const live = createLiveStore();
  const open = createOpenChat();
  // Chat "new", which several tests use, is left out on purpose of this list: a test adds it and
  // calls `changed` to make it known.
  const sessions = { known: [session('a'), session('b')] as readonly LocalSession[], changed: () => {} };
  // Makes "subtask" a child of "a", so its requests count as those of the open chat, although the
  // list of sessions lacks it.
  live.seedKinship([{ id: 'subtask', parentID: 'a' }]);
  // A draft has no session id for others, so the flag is turned off along with giving the id.
  open.show({ ...draftSession(), id: 'a', directory: '/chats/a', draft: false });
  const told: string[] = [];
  const requests = createAgentRequests({
    ...{ live, open },
    connectors: createConnectorList(),
    toolDecisions: createToolDecisionList(),
    sessions: {
      current: () => sessions.known,
      subscribe(listener) {
        sessions.changed = listener;
        return () => {};
      },
    },
    readSessions: async () => {},
    addText: () => {},
    tellFailure: (title, reason) => told.push(`${title}: ${reason}`),
  });
  const ends = [requests.follow(), feedLiveStore(live)];
  onTestFinished(() => {
    for (const end of ends) end();
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });

  const shown = () => requests.asked.state.shown.map(({ request }) => request);
  // Even zero milliseconds lets promises that are already settled run on, which is why nearly
  // every step of a test ends with it.
  const pass = async (ms = 0) => void (await vi.advanceTimersByTimeAsync(ms));
  const tell = async (type: string, sessionID: string, properties: object) => {
    main.push('chatEngineEvent', event(type, sessionID, properties));
    await pass();
  };
  return {
    ...{ answers: requests.answers, folderConsent: requests.folderConsent, open, told, sessions, waiting, pass, tell },
    setMode: (id: string, mode: string) => stored.set(`orvanta.permission-mode.${id}`, mode),
    /** The engine asks, and waits; `unheard` by anybody here. */
    async ask(
      id: string,
      kind: string,
      metadata: object = {},
      sessionID = 'a',
      { unheard = false, callID }: { readonly unheard?: boolean; readonly callID?: string } = {},
    ) {
      const tool = { messageID: 'msg_1', callID };
      const asked = event('permission.asked', sessionID, { id, permission: kind, metadata, tool });
      waiting.set(id, asked);
      // An unheard request is in the engine's map all the same, so a listing can bring it to
      // light.
      if (!unheard) main.push('chatEngineEvent', asked);
      await pass();
    },
    // Permissions and questions share one list of what is shown; these two split it and keep its
    // order.
    queue: () => shown().flatMap((request) => (isQuestion(request) ? [] : [request.id])),
    questions: () => shown().flatMap((request) => (isQuestion(request) ? [request.id] : [])),
    // Gives undefined once the request is no longer shown, so using it then fails the test.
    request: (id: string) => shown().find((request): request is PermissionRequest => request.id === id)!,
    /** The requests whose answers are on their way. */
    answering: () =>
      requests.asked.state.shown.flatMap(({ request, state }) => (state === 'answering' ? [request.id] : [])),
    /** What the sidebar says of the chat. */
    status: () => liveViewOf(live.state.live, 'a').status,
    // Counts attempts, not successes: an answer that was lost and sent again stands here twice.
    replies: () =>
      main.received('chatReplyPermission').map(({ permissionID, response }) => `${permissionID} ${response}`),
  };
}

/**
 * The folder follows from the session id, so a request of "subtask" comes from /chats/subtask and
 * not from its parent's folder.
 */
const event = (type: string, sessionID: string, properties: object) => ({
  ...{ type, sessionID },
  directory: `/chats/${sessionID}`,
  properties: { sessionID, ...properties },
});
const QUESTION = { question: 'Какой?', header: 'Выбор', custom: true };
/**
 * A file in the chat's own area, which is allowed without asking the person.
 */
const OWN_FILE = { filepath: '/chats/a/x', resolvedPath: '/chats/a/x', resolvedArea: 'sandboxes', resolvedGuards: [] };
/**
 * The path asked for and the real one differ, so a test can tell which of them a permission is
 * tied to.
 */
const FOREIGN_FILE = { filepath: '/home/x', resolvedPath: '/srv/x', resolvedArea: 'elsewhere', resolvedGuards: [] };

test('the agent works in the folder of its chat by itself, also when an answer is lost on the way', async () => {
  let lost = 2;
  const { ask, pass, queue, replies, waiting } = openWindow({
    chatReplyPermission({ permissionID }) {
      // The counter goes 2, 1, 0: two replies are refused and the third gets through, which makes
      // the three entries expected below.
      if (lost-- > 0) return refusal('no answer');
      return waiting.delete(permissionID) ? success(null) : GONE;
    },
  });
  await ask('per_1', 'write', OWN_FILE, 'subtask');
  // The first reply is lost already, yet the person sees nothing: the window tries again by
  // itself.
  expect([waiting.size, queue()]).toEqual([1, []]);
  await pass(5000);
  expect([waiting.size, queue(), replies()]).toEqual([0, [], ['per_1 once', 'per_1 once', 'per_1 once']]);
});

test('several answers that are lost at once hold the agent up no longer than one', async () => {
  const ids = ['per_1', 'per_2', 'per_3', 'per_4', 'per_5'];
  const lost = new Set(ids);
  const { ask, pass, waiting } = openWindow({
    chatReplyPermission({ permissionID }) {
      // Set.delete is true once for each id, so each request loses its first reply and no more.
      if (lost.delete(permissionID)) return refusal('no answer');
      return waiting.delete(permissionID) ? success(null) : GONE;
    },
  });
  for (const id of ids) await ask(id, 'write', OWN_FILE);
  expect(waiting.size).toBe(5);
  // All five retries share this one second, so they may not queue up behind one another.
  await pass(1000);
  expect(waiting.size).toBe(0);
});

test('a file outside is allowed to the call that asked, which asks for it twice, and to no other', async () => {
  // The first reply to per_2 gets lost, to show that a retry still rests on the same permission
  // and needs no second one.
  const lost = new Set(['per_2']);
  const { answers, ask, queue, request, replies, tell, pass, waiting } = openWindow({
    chatReplyPermission({ permissionID }) {
      if (lost.delete(permissionID)) return refusal('no answer');
      return waiting.delete(permissionID) ? success(null) : GONE;
    },
  });
  const allow = async (id: string) => {
    answers.permission(request(id), 'once');
    await pass();
  };
  const write = { callID: 'write' };
  await ask('per_1', 'external_directory', FOREIGN_FILE, 'a', write);
  // The person is told that the file lies outside the chat's folder.
  expect(request('per_1').outside).toBe(true);
  await allow('per_1');
  // By its other name, and with an answer that is lost at first.
  await ask('per_2', 'write', { ...FOREIGN_FILE, filepath: '/srv/x' }, 'a', write);
  await pass(1000);
  // The yes to per_1 covers per_2 of the same call, whose path is written differently but leads to
  // the same real file. Its two entries are the lost reply and the retry.
  expect([queue(), replies()]).toEqual([[], ['per_1 once', 'per_2 once', 'per_2 once']]);
  // Same call and same file, but per_2 has used the permission up, so the person is asked again.
  await ask('per_3', 'write', FOREIGN_FILE, 'a', write);
  expect(queue()).toEqual(['per_3']);
  await allow('per_3');

  // Reads leave nothing that a later call could use, nor does a call that nobody can tell from others.
  await ask('per_4', 'external_directory', { ...FOREIGN_FILE, resolvedDeed: 'read' }, 'a', { callID: 'read' });
  // No call id comes with this one, so a yes to it can't be tied to a later request.
  await ask('per_5', 'external_directory', FOREIGN_FILE);
  await allow('per_4');
  await allow('per_5');
  await ask('per_6', 'write', FOREIGN_FILE, 'a', { callID: 'read' });
  await ask('per_7', 'write', FOREIGN_FILE, 'a', { callID: 'other' });
  await ask('per_8', 'write', FOREIGN_FILE);
  // Each waits for its own reason: per_6 wants to write where its call was allowed to read, per_7
  // belongs to a call that was allowed nothing, and per_8 can't be matched to per_5, as neither
  // names its call.
  expect(queue()).toEqual(['per_6', 'per_7', 'per_8']);

  // A link may lead elsewhere by now.
  await ask('per_9', 'external_directory', FOREIGN_FILE, 'a', { callID: 'link' });
  await allow('per_9');
  // The call matches, but the real path is now /srv/y while the yes was given for /srv/x.
  await ask('per_10', 'write', { ...FOREIGN_FILE, resolvedPath: '/srv/y' }, 'a', { callID: 'link' });
  expect(queue()).toContain('per_10');

  // A new file was promised, and by now one lies there that would be lost.
  await ask('per_12', 'external_directory', { ...FOREIGN_FILE, resolvedDeed: 'create' }, 'a', { callID: 'new' });
  await allow('per_12');
  // Same call and path, but replacing a file isn't what was agreed to when it was to be created.
  await ask('per_13', 'write', { ...FOREIGN_FILE, resolvedDeed: 'replace' }, 'a', { callID: 'new' });
  expect(queue()).toContain('per_13');

  // What isn't used up goes with the turn.
  await tell('session.idle', 'a', {});
  // The yes to per_9 was left unused, as per_10 had another path. It would fit this request
  // exactly, had the end of the turn not dropped it.
  await ask('per_11', 'write', FOREIGN_FILE, 'a', { callID: 'link' });
  // The end of the turn has also cleared all that was waiting before, so the new request stands
  // alone.
  expect(queue()).toEqual(['per_11']);
});

test('a yes to a new file isn’t spent on one that lies there by now: it is asked about in its own words', async () => {
  const { answers, ask, pass, queue, request, told, waiting } = openWindow({
    chatReplyPermission({ permissionID, file }) {
      // Refuses a yes that still speaks of a new file, as if one had appeared there since the
      // person was asked.
      if (file?.isNew) return refusal(FILE_CHANGED);
      return waiting.delete(permissionID) ? success(null) : GONE;
    },
  });
  await ask('per_1', 'external_directory', { ...FOREIGN_FILE, resolvedDeed: 'create' });
  // Replaces the request in the engine under the same id, while the window still shows the one
  // that creates a file.
  await ask('per_1', 'external_directory', { ...FOREIGN_FILE, resolvedDeed: 'replace' }, 'a', { unheard: true });
  answers.permission(request('per_1'), 'once');
  await pass();
  // The refusal makes the window read the request anew: it stays in the queue, now as a
  // replacement, and the person is told once.
  expect([queue(), told.length, request('per_1').deed]).toEqual([['per_1'], 1, 'replace']);
  // This yes is to replacing the file, so it no longer claims that the file is new, and the engine
  // takes it.
  answers.permission(request('per_1'), 'once');
  await pass();
  expect([queue(), waiting.size]).toEqual([[], 0]);
});

test('an answer that does not arrive can be given again, unless nobody waits for it any more', async () => {
  let isLost = true;
  const { answers, answering, ask, pass, queue, request, told, waiting } = openWindow({
    chatReplyPermission({ permissionID }) {
      if (isLost) return refusal('Нет связи');
      return waiting.delete(permissionID) ? success(null) : GONE;
    },
    chatAbort() {
      waiting.clear();
      return success(null);
    },
  });
  await ask('per_1', 'external_directory', FOREIGN_FILE, 'a', { callID: 'write' });
  answers.permission(request('per_1'), 'once');
  // A second click while the first answer is on its way sends nothing, as the count of one below
  // confirms.
  answers.permission(request('per_1'), 'once');
  await pass();
  // After the failure the request is still shown but no longer counts as being answered, which is
  // what lets the person answer again.
  expect([queue(), told, answering()]).toEqual([['per_1'], ['Ответ не дошёл до ассистента: Нет связи'], []]);
  expect(main.received('chatReplyPermission')).toHaveLength(1);
  // The lost answer allows nothing.
  await ask('per_2', 'write', FOREIGN_FILE, 'a', { callID: 'write' });
  // The permission would have covered this write by the same call, had the answer arrived.
  expect(queue()).toEqual(['per_1', 'per_2']);

  isLost = false;
  // Stopping empties the engine's map, so both requests leave the queue, and no second failure is
  // reported.
  answers.stop(request('per_1'));
  await pass();
  expect([queue(), told.length]).toEqual([[], 1]);
});

test('what waited while nobody listened is asked once, and what no longer waits leaves', async () => {
  let pending: PendingRequests | null = null;
  const { ask, pass, queue, questions, replies, tell, waiting } = openWindow({
    chatPendingPermissions: () => pending ?? success([...waiting.values()]),
  });
  await ask('per_1', 'external_directory', FOREIGN_FILE);
  await ask('per_2', 'external_directory', FOREIGN_FILE, 'b');
  await tell('question.asked', 'b', { id: 'que_1', questions: [QUESTION] });
  // The engine has dropped it without an event, so the window goes on showing it until a listing
  // says otherwise.
  waiting.delete('per_2');
  await ask('per_3', 'external_directory', FOREIGN_FILE, 'b', { unheard: true });
  await ask('per_4', 'write', OWN_FILE, 'a', { unheard: true });
  waiting.set('que_2', event('question.asked', 'b', { id: 'que_2', questions: [QUESTION] }));
  // Two questions without any text: there is nothing to show the person.
  waiting.set('que_3', event('question.asked', 'b', { id: 'que_3', questions: [{}, {}] }));
  // The engine says nothing of a folder: whatever waits there goes on waiting.
  pending = { ...success([]), unread: ['/chats/a', '/chats/b'] };
  main.resumeEngineStream();
  await pass();
  // An empty list from folders that couldn't be read proves nothing: what was shown stays, though
  // per_2 is gone from the engine, and nothing new appears.
  expect([queue(), questions()]).toEqual([['per_1', 'per_2'], ['que_1']]);

  pending = null;
  // The window asks again by itself within this second, without another resume of the stream.
  await pass(1000);
  // Now the list counts: per_2 and que_1 aren't in it and leave, per_3 and que_2 appear, and per_4
  // is answered without the person, being a file of the chat's own.
  expect([queue(), questions(), replies()]).toEqual([['per_1', 'per_3'], ['que_2'], ['per_4 once']]);
  // The question without text gets one empty answer for each of its two parts, so the agent isn't
  // held up by it.
  expect(main.received('chatReplyQuestion')).toEqual([
    { sessionID: 'b', requestID: 'que_3', directory: '/chats/b', answers: [[], []] },
  ]);
});

test('a chat waits for the person while a request of its family waits, a permission before a question', async () => {
  const { ask, queue, status, tell } = openWindow();
  const seen = async (type: string, sessionID: string, properties: object = {}) => {
    await tell(type, sessionID, properties);
    return status();
  };
  await tell('session.status', 'a', { status: { type: 'retry' } });
  // A question with nothing to show doesn't make the chat wait for the person, so its own status
  // stays visible.
  expect(await seen('question.asked', 'subtask', { id: 'que_0', questions: [{}] })).toBe('retry');
  expect(await seen('question.asked', 'subtask', { id: 'que_1', questions: [QUESTION] })).toBe('awaiting-question');
  await ask('per_1', 'external_directory', FOREIGN_FILE, 'subtask');
  await ask('per_2', 'external_directory', FOREIGN_FILE);
  // The question still waits, but a permission outranks it.
  expect([status(), queue()]).toEqual(['awaiting-permission', ['per_1', 'per_2']]);
  // One of two permissions is settled; that of the subtask still holds the parent chat.
  expect(await seen('permission.replied', 'a', { requestID: 'per_2' })).toBe('awaiting-permission');
  // The end of the subtask takes its permission and its question along. The status falls back to
  // "retry" and not to "idle", since the chat itself has never stopped.
  expect(await seen('session.idle', 'subtask')).toBe('retry');

  expect(await seen('question.v2.asked', 'a', { id: 'que_2', questions: [QUESTION] })).toBe('awaiting-question');
  expect(await seen('question.v2.rejected', 'a', { requestID: 'que_2' })).toBe('retry');
  await ask('per_3', 'external_directory', FOREIGN_FILE);
  expect(await seen('session.deleted', 'a')).toBe('idle');
});

test('what has been answered or has ended doesn’t come back, however late it is told', async () => {
  let release = () => {};
  const { ask, pass, queue, questions, sessions, tell, waiting } = openWindow({
    async chatPendingPermissions() {
      // The list is drawn up when asked for but delivered when the test releases it, so it can be
      // out of date on arrival.
      const listed = [...waiting.values()];
      await new Promise<void>((resolve) => {
        release = resolve;
      });
      return success(listed);
    },
  });
  // Lets a listing that is already under way come in before anything has been asked.
  release();
  await pass();
  await tell('question.asked', 'b', { id: 'que_1', questions: [QUESTION] });
  await tell('question.replied', 'b', { requestID: 'que_1' });
  // The same event once more, after the reply: an id that has been settled isn't shown again.
  await tell('question.asked', 'b', { id: 'que_1', questions: [QUESTION] });
  expect(questions()).toEqual([]);

  await ask('per_1', 'write', FOREIGN_FILE, 'new');
  waiting.delete('per_1');
  // The turn ends while its chat is still unknown, so the request that was held back for it has to
  // go as well.
  await tell('session.idle', 'new', {});
  sessions.known = [...sessions.known, session('new')];
  sessions.changed();
  await pass();
  expect(queue()).toEqual([]);

  await ask('per_2', 'external_directory', FOREIGN_FILE);
  // This listing is drawn up while per_2 waits, and is held back until after the turn has ended.
  main.resumeEngineStream();
  await pass();
  await tell('session.idle', 'a', {});
  // The late list still names per_2, but the end of the turn counts for more.
  release();
  await pass();
  expect(queue()).toEqual([]);
});

test('a connector’s tool that the person doesn’t have is refused once their list was read anew, and only then', async () => {
  // One array serves every read of the list, so a tool pushed later shows up in the next read and
  // not in what was read before.
  const tools = [{ name: 'find', group: 'read' }];
  let isReachable = true;
  const { ask, queue, replies } = openWindow({
    apiRequest(operation) {
      if (operation === 'toolDecisions') return { outcome: 'response', status: 200, body: { decisions: [] } };
      if (!isReachable) return { outcome: 'unreachable' };
      return { outcome: 'response', status: 200, body: { connectors: [{ id: 'c1', slug: 'crm', tools }] } };
    },
  });
  const call = (id: string, name: string) =>
    ask(id, 'orvanta_call_tool', { connectorCall: { name, arguments: {} } }, 'b');
  // The name is the connector's slug and the tool's joined by a hyphen: "crm" and "find" make
  // "crm-find".
  await call('per_1', 'crm-find');
  // Given to the person a moment after the list was read.
  tools.push({ name: 'list', group: 'read' });
  await call('per_2', 'crm-list');
  // Still missing after a fresh read, so it is refused without bothering the person.
  await call('per_3', 'crm-drop');
  isReachable = false;
  // The list can't be read anew, so nobody can say whether the tool is missing: the person
  // decides.
  await call('per_4', 'crm-pay');
  expect([queue(), replies()]).toEqual([['per_4'], ['per_1 once', 'per_2 once', 'per_3 reject']]);
});

test('«Всегда» for a connector’s tool answers its other calls that wait, even when only the list tells that it holds', async () => {
  const decisions: object[] = [];
  const tools = ['send', 'drop'].map((name) => ({ name, group: 'write' }));
  const { answers, ask, pass, queue, replies, request, told } = openWindow({
    apiRequest: (operation) => ({
      ...{ outcome: 'response', status: 200 },
      body: operation === 'toolDecisions' ? { decisions } : { connectors: [{ id: 'c1', slug: 'crm', tools }] },
    }),
    adminRequest({ body }) {
      decisions.push({ connectorId: 'c1', ...(body as object) });
      // The decision is stored but its confirmation is lost, so the window can learn of it only by
      // reading the decisions again.
      return { outcome: 'unreachable' };
    },
  });
  // The arguments differ from call to call, to show that the decision goes by the tool and not by
  // what it is called with.
  const call = (id: string, name: string, kind = 'orvanta_call_tool') =>
    ask(id, kind, { connectorCall: { name, arguments: { id } } });
  await call('per_1', 'crm-send');
  await call('per_2', 'crm-send');
  await call('per_3', 'crm-drop');
  // The same tool, but asked about as a loop: the standing permission for the tool doesn't answer
  // that.
  await call('per_4', 'crm-send', 'doom_loop');
  answers.connectorAlways(request('per_1'));
  await pass();
  // No failure is reported either, since the decision turned out to hold.
  expect([queue(), replies(), told]).toEqual([['per_3', 'per_4'], ['per_1 once', 'per_2 once'], []]);
});

test('what leads into this computer is refused to the task of a chat that isn’t known here, too', async () => {
  const { ask, queue, replies } = openWindow();
  await ask('per_1', 'webfetch', { url: 'http://localhost/', resolvedAddress: 'closed' }, 'new');
  await ask('per_2', 'webfetch', { url: 'https://news.example/', resolvedAddress: 'open' }, 'new');
  // Neither request waits for its chat to become known, unlike a write to a foreign file: the
  // address alone decides here.
  expect([queue(), replies()]).toEqual([[], ['per_1 reject', 'per_2 once']]);
  // The refusal carries its reason to the agent.
  expect(main.received('chatReplyPermission')[0]?.message).toContain('leads into this computer');
});

test('the engine takes all that it has asked along when it goes', async () => {
  const { ask, queue, questions, sessions, status, tell, pass } = openWindow();
  await ask('per_1', 'external_directory', FOREIGN_FILE);
  // Held back because its chat is unknown, so it isn't on the screen when the engine goes.
  await ask('per_2', 'write', FOREIGN_FILE, 'new');
  await tell('question.asked', 'a', { id: 'que_1', questions: [QUESTION] });
  main.pushEngine('starting');
  sessions.known = [...sessions.known, session('new')];
  // The chat becomes known only now; a request kept from before the restart would surface at this
  // point.
  sessions.changed();
  await pass();
  expect([queue(), questions(), status()]).toEqual([[], [], 'idle']);
});

test('a request waits until its chat is known, and is then judged by the mode of that chat', async () => {
  const { ask, pass, queue, replies, sessions, setMode } = openWindow();
  await ask('per_1', 'write', FOREIGN_FILE, 'new');
  // Neither shown nor answered: without its chat there is no mode to judge it by.
  expect([queue(), replies()]).toEqual([[], []]);
  // Set after the request came but before the chat is known, so the outcome shows that the mode is
  // read at the time of judging.
  setMode('new', 'auto');
  sessions.known = [...sessions.known, session('new')];
  sessions.changed();
  await pass();
  expect([queue(), replies()]).toEqual([[], ['per_1 once']]);
});

test('until it is known which chats have read pages, what goes out to the internet waits for the person', async () => {
  let isSeated = false;
  const { ask, pass, queue, replies } = openWindow({
    browserReads() {
      // Fails as long as the main process has nothing to tell; the window must not take that for
      // "no pages were read".
      if (!isSeated) throw new Error('Nobody knows yet');
      return { revision: 0, everyThread: false, threads: {} };
    },
  });
  const news = { url: 'https://news.example/a', resolvedAddress: 'open' };
  const timesAsked = () => main.received('browserReads').length;
  await ask('per_1', 'webfetch', news);
  const before = timesAsked();
  await pass(5000);
  // Five more attempts in five seconds, so one a second. Meanwhile the request is put to the
  // person instead of being let through.
  expect([queue(), replies(), timesAsked() - before]).toEqual([['per_1'], [], 5]);

  isSeated = true;
  await ask('per_2', 'webfetch', news);
  // With the answer known, a new request passes by itself, while per_1 stays with the person it
  // was already put to.
  expect([queue(), replies()]).toEqual([['per_1'], ['per_2 once']]);
  const known = timesAsked();
  await pass(5000);
  // Once the state is known, the window stops asking for it.
  expect(timesAsked()).toBe(known);
});

test('a site that is allowed for a chat answers all that waits for it there', async () => {
  const { answers, ask, pass, queue, request, replies } = openWindow({
    // Every chat counts as having read pages, so each request to the internet has to be put to the
    // person.
    browserReads: () => ({ revision: 1, everyThread: true, threads: {} }),
  });
  for (const [id, chat] of [
    ['per_1', 'a'],
    ['per_2', 'subtask'],
    ['per_3', 'b'],
  ] as const) {
    await ask(id, 'webfetch', { url: 'https://news.example/a', resolvedAddress: 'open' }, chat);
  }
  answers.outbound(request('per_1'), 'site');
  await pass();
  // The subtask belongs to the family of "a" and shares its permission; chat "b" has to ask for
  // itself.
  expect([queue(), replies()]).toEqual([['per_3'], ['per_1 once', 'per_2 once']]);
  expect(main.received('browserAllowSite')).toEqual([{ sessionID: 'a', site: 'news.example' }]);
});

test('what a permission for a site answers along with it is answered once, also what is asked meanwhile', async () => {
  const held: (() => void)[] = [];
  const { answers, ask, pass, queue, request, replies, waiting } = openWindow({
    browserReads: () => ({ revision: 1, everyThread: true, threads: {} }),
    async chatReplyPermission({ permissionID }) {
      // Each reply hangs until the test releases it, the oldest first, which leaves room for
      // things to happen while answers are on their way.
      await new Promise<void>((resolve) => held.push(resolve));
      return waiting.delete(permissionID) ? success(null) : GONE;
    },
  });
  const news = { url: 'https://news.example/a', resolvedAddress: 'open' };
  await ask('per_1', 'webfetch', news);
  await ask('per_2', 'webfetch', news);
  answers.outbound(request('per_1'), 'site');
  await pass();
  // Arrives after the person has allowed the site but before any reply has gone through; it must
  // be covered too.
  await ask('per_3', 'webfetch', news);
  held.shift()!();
  await pass();
  // The permission for the site has taken per_2 over by now, so this late refusal has to come to
  // nothing.
  answers.outbound(request('per_2'), 'reject');
  // How many replies are hanging at each moment isn't fixed, hence the optional call and a turn
  // for each request.
  for (let answer = 0; answer < 3; answer += 1) {
    held.shift()?.();
    await pass();
  }
  expect([queue(), replies()]).toEqual([[], ['per_1 once', 'per_2 once', 'per_3 once']]);
});

test('whoever opens a chat whose task waits for consent is asked for it, and asked again when they come back', async () => {
  const consent = { directory: '/chats/a', weakenings: ['свои навыки'], state: 'skills=1' };
  let isReachable = false;
  const { open, folderConsent, pass, tell, told } = openWindow({
    chatAllowFolderRules: () => (isReachable ? success(null) : refusal('Нет связи')),
  });
  const asked = () => folderConsent.state.asked;
  const a = open.state.chat!;
  // The task of "a" is about to wait while another chat is on the screen.
  open.show({ ...a, id: 'b' });
  await tell('orvanta.task.consent-waiting', 'a', { waiting: true, consent });
  // A question about a chat that isn't open is kept back until that chat is shown.
  expect(asked()).toBeNull();
  open.show(a);
  asked()!.answer(false);
  // A no puts the question away, and a later event of the same chat doesn't bring it back.
  await tell('session.status', 'a', { status: { type: 'idle' } });
  expect(asked()).toBeNull();
  // Coming back to the chat that is already open counts as a visit too, so the person is asked
  // again.
  open.stay();
  asked()!.answer(true);
  await pass();
  expect(told).toEqual(['Ответ не дошёл до ассистента: Нет связи']);
  isReachable = true;
  // The yes was lost, so the question is still there and can be answered without leaving the chat.
  asked()!.answer(true);
  await pass();
  expect(asked()).toBeNull();
  // The state that was shown goes along with the yes, which ties the consent to what the person
  // has seen.
  expect(main.received('chatAllowFolderRules').at(-1)).toEqual({ directory: '/chats/a', state: 'skills=1' });
});

test('a message that needs consent to its folder is asked about in its chat, and comes back from one that is left', async () => {
  const consent = { directory: '/chats/a', weakenings: ['свои навыки'], state: 'skills=1' };
  const { open, folderConsent, tell } = openWindow();
  const asked = () => folderConsent.state.asked;
  const a = open.state.chat!;
  const stop = new AbortController();
  const ask = () => folderConsent.ask(consent, 'a', stop.signal);
  // A task of this chat waits for the same consent, so the question of the message and that of the
  // task overlap from here on.
  await tell('orvanta.task.consent-waiting', 'a', { waiting: true, consent });

  const agreed = ask();
  asked()!.answer(true);
  // One yes settles the message and takes the question off the screen, though the task was waiting
  // for it as well.
  expect([await agreed, asked()]).toEqual([true, null]);

  const left = ask();
  open.show({ ...a, id: 'b' });
  // Leaving the chat answers its message with no, and a message asked about while another chat is
  // open gets its no without being shown.
  expect([await left, await ask(), asked()]).toEqual([false, false, null]);

  open.show(a);
  // On return the waiting task asks again by itself; this no clears the screen for the next
  // message.
  asked()!.answer(false);
  const stopped = ask();
  expect(asked()).not.toBeNull();
  stop.abort();
  // Giving up the message counts as a no and takes its question away.
  expect([await stopped, asked()]).toEqual([false, null]);
});

test('a script in Blender is asked about in every mode, but not again when Blender was busy', async () => {
  // The request names the message and the call but carries no code; the script has to be found in
  // the chat's messages under those two ids.
  const call = (code: string) => ({
    ...{ type: 'tool', tool: 'hub_blender_run_python', messageID: 'msg_1', callID: 'call_1' },
    state: { input: { code } },
  });
  const kept = new Set<unknown>();
  const { open, pass, tell } = openWindow({
    chatLoadMessages: () => success([{ info: { id: 'msg_1', role: 'assistant' }, parts: [call('print(1)')] }]),
    chatIsScriptKept: (script) => kept.has(script),
  });
  // The most lenient case used here: in this mode even a write to a foreign file passes without
  // the person.
  open.chooseMode('auto');
  const askToRun = async (id: string) => {
    const tool = { messageID: 'msg_1', callID: 'call_1' };
    await tell('permission.asked', 'a', { id, permission: 'hub_blender_run_python', tool });
    // Finding the script and asking whether it is kept takes several steps, so more time goes by
    // than elsewhere.
    await pass(2000);
  };
  await askToRun('per_1');
  // The script isn't kept yet, so no reply goes out in spite of the mode.
  expect(main.received('chatReplyPermission')).toEqual([]);
  kept.add('print(1)');
  // The same request is told twice at once, and both tellings look the script up at the same time;
  // a single reply may come of it.
  await Promise.all([askToRun('per_2'), askToRun('per_2')]);
  expect(main.received('chatReplyPermission')).toMatchObject([{ permissionID: 'per_2', response: 'once' }]);
});

/*
 * Checks how engine events and the person's actions turn into what a chat's status mark shows.
 * Each test opens a fresh store that knows one chat and its subtask, sends it events, and reads
 * the result through `liveViewOf` or straight from the state. A counter stands in for the clock,
 * so the order of activity and acknowledgement is exact.
 */
import { expect, test } from 'vitest';
import { BROWSER_NAVIGATE } from '../../contract/tool-names.ts';
import { liveViewOf } from './live-state.ts';
import { countRunningTurns, createLiveStore } from './live-store.ts';

const BUSY = { status: { type: 'busy' } };
const RETRY = { status: { type: 'retry' } };
const IDLE = { status: { type: 'idle' } };

/**
 * The parent given for `subtask` is what makes its events count towards `chat`. Sessions not
 * seeded here, such as `elsewhere`, stand for themselves.
 */
function openStore() {
  const store = createLiveStore();
  store.seedKinship([
    { id: 'subtask', parentID: 'chat' },
    { id: 'chat', parentID: null },
  ]);
  // Grows by one with each event and each set of waits. `ack` uses it as it stands, so an
  // acknowledgement has the same time as the latest activity, which `acked` accepts because it
  // compares with `>=`.
  let at = 0;
  const event = (type: string, sessionID: string, properties: object) => ({
    type,
    sessionID,
    directory: null,
    properties: { sessionID, ...properties },
  });
  return {
    store,
    tell(type: string, sessionID: string, properties: object = {}) {
      at += 1;
      store.dispatch({ type: 'event', event: event(type, sessionID, properties), at });
    },
    /** What waits for the person in the chat: permissions by their kind, and questions. */
    wait(...kinds: (string | null)[]) {
      at += 1;
      // Ids come from the position, so a wait that keeps its place in the next call is the same
      // wait, and only an added position is new.
      const waits = kinds.map((permissionKind, index) => ({ id: `wait_${index}`, threadID: 'chat', permissionKind }));
      store.dispatch({ type: 'waits', waits, at });
    },
    ack: () => store.dispatch({ type: 'ack', threadID: 'chat', at }),
    view: () => liveViewOf(store.state.live, 'chat'),
  };
}

test('a chat works for as long as any of its sessions does, but its own end is the end of all', () => {
  const { store, tell, view } = openStore();
  const seen = (type: string, sessionID: string, properties: object = {}) => {
    tell(type, sessionID, properties);
    return view().status;
  };
  // The steps build on each other. The last one ends the subtask, but the chat itself has been
  // busy since the third, so it's still running.
  expect([
    seen('session.status', 'subtask', BUSY),
    seen('session.status', 'subtask', IDLE),
    seen('session.status', 'chat', BUSY),
    seen('session.status', 'subtask', RETRY),
    seen('session.status', 'subtask', BUSY),
    seen('session.idle', 'subtask'),
  ]).toEqual(['running', 'idle', 'running', 'retry', 'running', 'running']);

  tell('session.status', 'elsewhere', BUSY);
  // The two are `chat` and `elsewhere`; the subtask is idle at this point.
  expect(countRunningTurns(store.state)).toBe(2);
  tell('session.status', 'subtask', BUSY);
  const call = { part: { type: 'tool', tool: BROWSER_NAVIGATE, callID: 'call_1', state: { status: 'running' } } };
  tell('message.part.updated', 'subtask', call);
  expect(view().browserActive).toBe(true);
  // Ends the chat's own turn while its subtask is busy and has an open browser call. Both must go
  // with it, which leaves only `elsewhere` in the count.
  tell('session.idle', 'chat');
  expect(view()).toMatchObject({ status: 'idle', browserActive: false });
  expect(countRunningTurns(store.state)).toBe(1);
});

test('only a failure of its own marks a chat, until its next turn', () => {
  const { tell, view } = openStore();
  const failed = (sessionID: string, name: string) => {
    tell('session.error', sessionID, { error: { name } });
    return view().hasError;
  };
  // A subtask's failure and an aborted message leave no mark; the chat's own provider error does.
  expect([
    failed('subtask', 'ProviderError'),
    failed('chat', 'MessageAbortedError'),
    failed('chat', 'ProviderError'),
  ]).toEqual([false, false, true]);
  tell('session.status', 'subtask', BUSY);
  expect(view().hasError).toBe(true);
  tell('session.status', 'chat', BUSY);
  expect(view().hasError).toBe(false);
});

test('what keeps a chat from being answered is known until the model writes again', () => {
  const { store, tell } = openStore();
  // Undefined both when the chat has no entry yet and when its trouble is null.
  const attempt = () => store.state.live.threads.chat?.trouble?.attempt;
  tell('session.status', 'subtask', { status: { type: 'retry', attempt: 1 } });
  expect(attempt()).toBeUndefined();
  tell('session.status', 'chat', { status: { type: 'retry', attempt: 2 } });
  // Being busy again only means that another attempt has begun, so the trouble of attempt 2 stays
  // until text arrives.
  tell('session.status', 'chat', BUSY);
  expect(attempt()).toBe(2);
  tell('message.part.delta', 'chat', { delta: 'Раз' });
  expect(attempt()).toBeUndefined();
  tell('session.status', 'chat', { status: { type: 'retry', attempt: 1 } });
  store.dispatch({ type: 'engine-down' });
  expect(attempt()).toBeUndefined();
});

test('a turn that ends while another chat is open is news until its chat is opened', () => {
  const { store, tell, ack, view } = openStore();
  const run = () => {
    tell('session.status', 'chat', BUSY);
    tell('session.idle', 'chat');
  };
  store.dispatch({ type: 'open', threadID: 'chat' });
  run();
  expect(view().localUnread).toBe(false);
  store.dispatch({ type: 'open', threadID: 'elsewhere' });
  run();
  expect(view()).toMatchObject({ localUnread: true, acked: false });
  ack();
  // Acknowledging and reading are separate: `ack` settles the activity, but only opening the chat
  // clears `localUnread`.
  expect(view()).toMatchObject({ localUnread: true, acked: true });
  store.dispatch({ type: 'open', threadID: 'chat' });
  expect(view()).toMatchObject({ localUnread: false, acked: true });
  // The acknowledgement was at 4 and this run ends at 6, so there is activity that it doesn't
  // cover, even in the open chat.
  run();
  expect(view().acked).toBe(false);
});

test('a chat waits for the person for as long as it is said to, and what is new there is news', () => {
  const { tell, wait, ack, view } = openStore();
  tell('session.status', 'chat', RETRY);
  // A null kind is a question, and it outranks the retry under way.
  wait(null);
  expect(view().status).toBe('awaiting-question');
  // Permissions outrank the question though it came first, and the kind shown is that of the first
  // permission, `edit`.
  wait(null, 'edit', 'bash');
  expect(view()).toMatchObject({ status: 'awaiting-permission', permissionKind: 'edit' });
  ack();
  // One wait fewer is no news, so the chat stays acknowledged. The third, once gone, counts as new
  // when it comes back below.
  wait(null, 'edit');
  expect(view().acked).toBe(true);
  wait(null, 'edit', 'bash');
  expect(view().acked).toBe(false);
  wait();
  expect(view().status).toBe('retry');

  tell('orvanta.task.consent-waiting', 'chat', { waiting: true });
  // Consent gives the same status as a permission but isn't among the waits, so there is no kind
  // to show.
  expect(view()).toMatchObject({ status: 'awaiting-permission', permissionKind: null });
  tell('orvanta.task.consent-waiting', 'chat', { waiting: false });
  expect(view().status).toBe('retry');
});

test('no turn outlives the engine, and nothing of it is news', () => {
  const { store, tell, view } = openStore();
  tell('session.status', 'chat', BUSY);
  tell('session.error', 'chat', { error: { name: 'ProviderError' } });
  store.dispatch({ type: 'engine-down' });
  // The turn is cut off rather than finished, so it isn't marked unread, while the error that came
  // before stays visible.
  expect(view()).toMatchObject({ status: 'idle', hasError: true, localUnread: false });
  store.dispatch({ type: 'forget', threadID: 'chat' });
  expect(store.state.live.threads).toEqual({});
});

test('an event that changes nothing redraws nothing', () => {
  const { store, tell } = openStore();
  tell('session.status', 'chat', BUSY);
  const { state } = store;
  tell('session.status', 'chat', BUSY);
  tell('message.part.delta', 'chat', { delta: 'word' });
  tell('session.idle', 'stranger');
  tell('session.deleted', 'stranger');
  tell('permission.replied', 'chat', { id: 'per_1' });
  store.dispatch({ type: 'open', threadID: null });
  store.dispatch({ type: 'mark-unread', threadID: 'chat', unread: false });
  // `toBe` compares identity: each of these events has to return the very same state object, since
  // a mere equal copy would count as a change.
  expect(store.state).toBe(state);
});

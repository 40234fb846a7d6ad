/*
 * Turns one action and the current live state into the next state, without side effects. Engine
 * events are looked up by type in a table of handlers and then pass through `followTrouble`,
 * whatever their type. Work of a child session is booked on its root's thread, so a chat is at
 * work while any of its sessions runs. The handlers compare references to find out whether
 * something changed, which rests on `including` and `excluding` returning the list itself when it
 * stays the same. Time comes in with the action and is never read here.
 */
import { asJsonObject, isJsonObject } from '../../contract/json-object.ts';
import type { FolderConsentRequest } from '../../shared/chat-result.ts';
import { abortedByEngine, type RelayedEvent } from '../../shared/engine-event.ts';
import { firstText } from '../../shared/first-text.ts';
import { readTurnTrouble } from '../engine/turn-trouble.ts';
import { hasBrowserLabel } from '../turn/steps/wording/step-wording.ts';
import {
  AT_REST,
  changeThread,
  dropThread,
  isAtWork,
  type LiveState,
  type Moment,
  type PersonWait,
  type RootOf,
  threadOf,
  touch,
} from './live-state.ts';

export type LiveAction =
  | { readonly type: 'event'; readonly event: RelayedEvent; readonly at: number }
  | { readonly type: 'open'; readonly threadID: string | null }
  | { readonly type: 'mark-unread'; readonly threadID: string; readonly unread: boolean }
  /** The person has seen what the chat did. */
  | { readonly type: 'ack'; readonly threadID: string; readonly at: number }
  /** All that waits for the person now. */
  | { readonly type: 'waits'; readonly waits: readonly PersonWait[]; readonly at: number }
  | { readonly type: 'file-decisions'; readonly sessions: readonly string[]; readonly at: number }
  /** The chat is gone. */
  | { readonly type: 'forget'; readonly threadID: string }
  | { readonly type: 'engine-down' };

/** The state itself where nothing changes. */
export function reduceLive(state: LiveState, action: LiveAction, rootOf: RootOf): LiveState {
  switch (action.type) {
    case 'event':
      return reduceEvent(state, action.event, { at: action.at, rootOf });
    case 'open':
      return openThread(state, action.threadID);
    case 'mark-unread':
      return markUnread(state, action.threadID, action.unread);
    case 'ack':
      return changeThread(state, action.threadID, { ackedAt: action.at });
    case 'waits': {
      const { waits, at } = action;
      const isKnown = ({ id, threadID }: PersonWait) =>
        state.waits.some((known) => known.id === id && known.threadID === threadID);
      // Only what is new counts as activity. With `a` of chat 1 known and `a` of chat 1 plus `b`
      // of chat 2 coming in, `begun` is just chat 2. Waits that have gone vanish with the replaced
      // list and touch nothing.
      const begun = waits.filter((wait) => !isKnown(wait)).map(({ threadID }) => threadID);
      return touch({ ...state, waits }, begun, at);
    }
    case 'file-decisions': {
      const { sessions: fileDecisions, at } = action;
      const begun = fileDecisions.filter((sessionID) => !state.fileDecisions.includes(sessionID));
      return touch({ ...state, fileDecisions }, begun, at);
    }
    case 'forget':
      return dropThread(state, action.threadID);
    case 'engine-down':
      return stopAll(state);
  }
}

function openThread(state: LiveState, threadID: string | null): LiveState {
  // Opening the chat that is open already changes nothing, so an unread mark set on it by hand in
  // the meantime stays.
  if (state.openThread === threadID) return state;
  const opened = { ...state, openThread: threadID };
  return threadID === null ? opened : markUnread(opened, threadID, false);
}

function markUnread(state: LiveState, threadID: string, unread: boolean): LiveState {
  return threadOf(state, threadID).localUnread === unread
    ? state
    : changeThread(state, threadID, { localUnread: unread });
}

/** No turn survives the engine. */
function stopAll(state: LiveState): LiveState {
  const atWork = Object.entries(state.threads).filter(([, thread]) => isAtWork(thread));
  // Starts from `state` itself, so with no thread at work the same object comes back, and threads
  // at rest are not rewritten.
  return atWork.reduce((rest, [root]) => changeThread(rest, root, AT_REST), state);
}

type EventHandler = (state: LiveState, event: RelayedEvent, moment: Moment) => LiveState;
/** For events that mean nothing without a session. */
type SessionHandler = (state: LiveState, sessionID: string, moment: Moment, event: RelayedEvent) => LiveState;

function reduceEvent(state: LiveState, event: RelayedEvent, moment: Moment): LiveState {
  // A type without a handler leaves the state as it is, but the event still goes on to
  // `followTrouble`.
  const followed = HANDLERS.get(event.type)?.(state, event, moment) ?? state;
  return followTrouble(followed, event, moment);
}

const followTrouble: EventHandler = (state, event, { at, rootOf }) => {
  const { sessionID, trouble } = readTurnTrouble(event, at) ?? {};
  // Only `undefined` means that the event says nothing of trouble; another value is stored if it
  // differs. Trouble of a child session is not shown on its root's chat.
  if (!sessionID || trouble === undefined || rootOf(sessionID) !== sessionID) return state;
  return threadOf(state, sessionID).trouble === trouble ? state : changeThread(state, sessionID, { trouble });
};

/**
 * Follows the status of one session on its root's thread. `idle` ends the turn just as the
 * `session.idle` event does, and a status that is neither `idle`, `busy` nor `retry` is ignored.
 */
const followStatus: SessionHandler = (state, sessionID, moment, { properties: { status } }) => {
  const type = isJsonObject(status) ? status.type : null;
  if (type === 'idle') return finishTurn(state, sessionID, moment);
  if (type !== 'busy' && type !== 'retry') return state;
  const root = moment.rootOf(sessionID);
  const thread = threadOf(state, root);
  const running = including(thread.running, sessionID);
  // `busy` takes the session off the retrying list and `retry` puts it on; in both cases it stays
  // in `running`. So with `running` [a] and `retrying` [a], a `busy` for a leaves `running` alone
  // and empties `retrying`.
  const retrying = (type === 'retry' ? including : excluding)(thread.retrying, sessionID);
  const begins = running !== thread.running;
  // A repeated status must not move `lastActivityAt`.
  if (!begins && retrying === thread.retrying) return state;
  // An earlier error is cleared only when the root itself begins a new turn; a child session that
  // starts, or a retry within the turn, leaves it standing.
  const hasError = thread.hasError && !(begins && sessionID === root);
  return changeThread(state, root, { running, retrying, hasError, lastActivityAt: moment.at });
};

/**
 * Ends the turn of one session. A child only leaves its root's lists, while the end of the root
 * puts the whole thread at rest, along with children still listed there.
 */
function finishTurn(state: LiveState, sessionID: string, { at, rootOf }: Moment): LiveState {
  const root = rootOf(sessionID);
  const thread = threadOf(state, root);
  if (sessionID !== root) {
    const running = excluding(thread.running, sessionID);
    const retrying = excluding(thread.retrying, sessionID);
    // Checking `running` is enough, since `followStatus` puts a session in `retrying` only
    // together with `running`.
    return running === thread.running ? state : changeThread(state, root, { running, retrying, lastActivityAt: at });
  }
  // The end of a turn can be told more than once. With nothing running, a further one must not
  // mark the chat unread again; it only clears browser calls that are left over.
  if (thread.running.length === 0) {
    return thread.browserCalls.length === 0 ? state : changeThread(state, root, AT_REST);
  }
  // A chat that finishes out of sight becomes unread. For the open chat an existing mark is kept,
  // but none is added.
  const localUnread = thread.localUnread || state.openThread !== root;
  return changeThread(state, root, { ...AT_REST, localUnread, lastActivityAt: at });
}

/**
 * A turn that the engine aborted is no failure, and a child's error doesn't mark the chat.
 */
const noteFailure: SessionHandler = (state, sessionID, { at, rootOf }, { properties }) =>
  abortedByEngine(properties) || rootOf(sessionID) !== sessionID
    ? state
    : changeThread(state, sessionID, { hasError: true, lastActivityAt: at });

/** The chat's scheduled tasks wait for the person's consent, or no longer. */
const followConsent: SessionHandler = (state, sessionID, { at, rootOf }, { properties }) => {
  const root = rootOf(sessionID);
  const needsConsent = properties.waiting === true;
  const consent = needsConsent ? readConsent(properties.consent) : null;
  const before = threadOf(state, root);
  if (before.needsConsent === needsConsent && before.consent?.state === consent?.state) return state;
  // Only a wait that is on counts as activity; when it ends, the spread of `false` adds no field
  // and the old time stays.
  return changeThread(state, root, { needsConsent, consent, ...(needsConsent && { lastActivityAt: at }) });
};

function readConsent(value: unknown): FolderConsentRequest | null {
  const { directory, weakenings, state } = asJsonObject(value);
  // Consent that can't be read gives null, yet the thread still has `needsConsent` set, as that
  // hangs on `waiting` alone.
  if (typeof directory !== 'string' || typeof state !== 'string' || !Array.isArray(weakenings)) return null;
  return { directory, state, weakenings: weakenings.filter((weakening) => typeof weakening === 'string') };
}

/**
 * Keeps the list of browser calls under way. It isn't wrapped in `ofSession`, because the tool
 * part may name its own session, which goes before that of the event.
 */
const followBrowserCall: EventHandler = (state, { sessionID, properties }, { rootOf }) => {
  const part = asJsonObject(properties.part);
  if (part.type !== 'tool' || typeof part.tool !== 'string' || !hasBrowserLabel(part.tool)) return state;
  const session = firstText(part.sessionID, sessionID);
  const call = firstText(part.callID, part.id);
  if (session === null || call === null) return state;
  const root = rootOf(session);
  const { browserCalls: calls } = threadOf(state, root);
  const { status } = asJsonObject(part.state);
  // A call is held while `pending` or `running`; any other status, or none at all, takes it off
  // the list.
  const browserCalls = (status === 'pending' || status === 'running' ? including : excluding)(calls, call);
  return browserCalls === calls ? state : changeThread(state, root, { browserCalls });
};

/**
 * Finds the session in the event or else in its properties, and passes over events that name none.
 */
const ofSession =
  (handle: SessionHandler): EventHandler =>
  (state, event, moment) => {
    const sessionID = firstText(event.sessionID, event.properties.sessionID);
    return sessionID === null ? state : handle(state, sessionID, moment, event);
  };

/**
 * Must stand below `ofSession` and the handlers held in constants, as they are used at once when
 * the module loads; `reduceEvent` reads the table only when called.
 */
const HANDLERS: ReadonlyMap<string, EventHandler> = new Map([
  ['session.status', ofSession(followStatus)],
  ['session.idle', ofSession(finishTurn)],
  ['session.error', ofSession(noteFailure)],
  ['session.deleted', ofSession(dropThread)],
  ['message.part.updated', followBrowserCall],
  ['orvanta.task.consent-waiting', ofSession(followConsent)],
]);

/** The list itself where it holds the item already. */
function including(list: readonly string[], item: string): readonly string[] {
  // Callers tell a change by comparing references, so a copy with the same items would pass for
  // one.
  return list.includes(item) ? list : [...list, item];
}

/** The list itself where it doesn't hold the item. */
function excluding(list: readonly string[], item: string): readonly string[] {
  return list.includes(item) ? list.filter((held) => held !== item) : list;
}

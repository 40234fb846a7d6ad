import type { FolderConsentRequest } from '../../shared/chat-result.ts';
import type { TurnTrouble } from '../engine/turn-trouble.ts';

/** What one chat does right now, its subtasks included. */
interface LiveThread {
  /** Its engine sessions at work. */
  readonly running: readonly string[];
  /** Those of them that wait to try again. */
  readonly retrying: readonly string[];
  /** What keeps its own turn from going on, until the model writes again. */
  readonly trouble: TurnTrouble | null;
  /** Its calls to the browser that have no outcome yet. */
  readonly browserCalls: readonly string[];
  readonly hasError: boolean;
  /** A scheduled task waits for the person's consent. */
  readonly needsConsent: boolean;
  /** What they would agree to, as far as it is known. */
  readonly consent: FolderConsentRequest | null;
  /** A turn ended here that the person hasn't seen. */
  readonly localUnread: boolean;
  /** Milliseconds since the epoch, as is `lastActivityAt`. */
  readonly ackedAt: number | null;
  /** When it last changed in a way worth the person's attention. */
  readonly lastActivityAt: number;
}

/** The agent can't go on in a chat before the person has answered it. */
export interface PersonWait {
  readonly id: string;
  readonly threadID: string;
  /** The permission that it asks for; null when it asks a question. */
  readonly permissionKind: string | null;
}

/** What all chats do right now. */
export interface LiveState {
  /** By the chat's own session. */
  readonly threads: Readonly<Record<string, LiveThread>>;
  /** The oldest first. */
  readonly waits: readonly PersonWait[];
  /** The chats whose message waits for a decision about its files. */
  readonly fileDecisions: readonly string[];
  readonly openThread: string | null;
}

/** What a chat's status mark shows. */
export interface LiveView {
  readonly status: 'awaiting-permission' | 'awaiting-question' | 'awaiting-files' | 'retry' | 'running' | 'idle';
  readonly hasError: boolean;
  readonly browserActive: boolean;
  readonly localUnread: boolean;
  /** The person has seen all that happened. */
  readonly acked: boolean;
  readonly permissionKind: string | null;
}

/** The chat that a session works for. */
export type RootOf = (sessionID: string) => string;

/** When something happened, and which sessions belong together by then. */
export interface Moment {
  readonly at: number;
  readonly rootOf: RootOf;
}

export const EMPTY_LIVE_STATE: LiveState = {
  threads: {},
  waits: [],
  fileDecisions: [],
  openThread: null,
};

export const AT_REST = { running: [], retrying: [], trouble: null, browserCalls: [] } as const;

const QUIET: LiveThread = {
  ...AT_REST,
  hasError: false,
  needsConsent: false,
  consent: null,
  localUnread: false,
  ackedAt: null,
  lastActivityAt: 0,
};

export function isAtWork({ running, retrying, browserCalls }: LiveThread): boolean {
  return running.length + retrying.length + browserCalls.length > 0;
}

export function threadOf({ threads }: LiveState, root: string): LiveThread {
  return threads[root] ?? QUIET;
}

export function liveViewOf(state: LiveState, threadID: string): LiveView {
  const thread = threadOf(state, threadID);
  const waits = state.waits.filter((wait) => wait.threadID === threadID);
  const permissionKind = waits.find((wait) => wait.permissionKind !== null)?.permissionKind ?? null;
  const status = statusOf(thread, permissionKind !== null, waits.length > 0);
  return {
    status: state.fileDecisions.includes(threadID) ? 'awaiting-files' : status,
    hasError: thread.hasError,
    browserActive: thread.browserCalls.length > 0,
    localUnread: thread.localUnread,
    acked: thread.ackedAt !== null && thread.ackedAt >= thread.lastActivityAt,
    permissionKind,
  };
}

function statusOf(thread: LiveThread, asksPermission: boolean, asks: boolean): LiveView['status'] {
  if (asksPermission || thread.needsConsent) return 'awaiting-permission';
  if (asks) return 'awaiting-question';
  if (thread.retrying.length > 0) return 'retry';
  return thread.running.length > 0 ? 'running' : 'idle';
}

export function changeThread(state: LiveState, root: string, change: Partial<LiveThread>): LiveState {
  return { ...state, threads: { ...state.threads, [root]: { ...threadOf(state, root), ...change } } };
}

/** These chats have changed in a way worth the person's attention. */
export function touch(state: LiveState, threadIDs: readonly string[], at: number): LiveState {
  return threadIDs.reduce((touched, threadID) => changeThread(touched, threadID, { lastActivityAt: at }), state);
}

export function dropThread(state: LiveState, root: string): LiveState {
  if (!(root in state.threads)) return state;
  const { [root]: _, ...threads } = state.threads;
  return { ...state, threads };
}

import type { PermissionRequest } from '../../permissions/permission-request.ts';
import type { QuestionRequest } from '../../permissions/question-request.ts';

/** What one chat does right now, its subtasks included. */
export interface LiveThread {
  /** Its engine sessions at work. */
  readonly running: readonly string[];
  /** Those of them that wait to try again. */
  readonly retrying: readonly string[];
  /** Its calls to the browser that have no outcome yet. */
  readonly browserCalls: readonly string[];
  readonly hasError: boolean;
  /** A scheduled task waits for the person's consent. */
  readonly needsConsent: boolean;
  /** A turn ended here that the person hasn't seen. */
  readonly localUnread: boolean;
  /** Milliseconds since the epoch, as is `lastActivityAt`. */
  readonly ackedAt: number | null;
  /** When it last changed in a way worth the person's attention. */
  readonly lastActivityAt: number;
}

/** What all chats do right now. */
export interface LiveState {
  /** By the chat's own session. */
  readonly threads: Readonly<Record<string, LiveThread>>;
  /** What waits for the person, the oldest first. */
  readonly permissions: readonly PermissionRequest[];
  readonly questions: readonly QuestionRequest[];
  readonly openThread: string | null;
}

/** What a chat's status mark shows. */
export interface LiveView {
  readonly status: 'awaiting-permission' | 'awaiting-question' | 'retry' | 'running' | 'idle';
  readonly hasError: boolean;
  readonly browserActive: boolean;
  readonly localUnread: boolean;
  /** The person has seen all that happened. */
  readonly acked: boolean;
  readonly permissionKind: string | null;
}

/** The chat that a session works for. */
export type RootOf = (sessionID: string) => string;

export const EMPTY_LIVE_STATE: LiveState = { threads: {}, permissions: [], questions: [], openThread: null };

export const AT_REST = { running: [], retrying: [], browserCalls: [] } as const;

const QUIET: LiveThread = {
  ...AT_REST,
  hasError: false,
  needsConsent: false,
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

export function liveViewOf(state: LiveState, threadID: string, rootOf: RootOf): LiveView {
  const thread = threadOf(state, threadID);
  const isHere = ({ sessionID }: { readonly sessionID: string }) => rootOf(sessionID) === threadID;
  const permission = state.permissions.find(isHere);
  return {
    status: statusOf(thread, permission !== undefined, state.questions.some(isHere)),
    hasError: thread.hasError,
    browserActive: thread.browserCalls.length > 0,
    localUnread: thread.localUnread,
    acked: thread.ackedAt !== null && thread.ackedAt >= thread.lastActivityAt,
    permissionKind: permission?.kind ?? null,
  };
}

function statusOf(thread: LiveThread, asksPermission: boolean, asksQuestion: boolean): LiveView['status'] {
  if (asksPermission || thread.needsConsent) return 'awaiting-permission';
  if (asksQuestion) return 'awaiting-question';
  if (thread.retrying.length > 0) return 'retry';
  return thread.running.length > 0 ? 'running' : 'idle';
}

import type { SessionKinship } from '../../shared/session-kinship.ts';
import type { PermissionRequest } from './permission-request.ts';
import type { QuestionRequest } from './question-request.ts';

interface WaitingRequest {
  readonly id: string;
  readonly sessionID: string;
}

export type Kinship = Pick<SessionKinship, 'rootOf'>;

/** The open chat, or null when none is open or nothing can be answered there. */
export type AnsweringChat = { readonly sessionID: string } | null;

/** Whoever came first is answered first. A request that is told twice waits once. */
function queueRequest<Request extends WaitingRequest>(queue: readonly Request[], request: Request): readonly Request[] {
  return queue.some(({ id }) => id === request.id) ? queue : [...queue, request];
}

function dropRequest<Request extends WaitingRequest>(queue: readonly Request[], id: string): readonly Request[] {
  return queue.filter((request) => request.id !== id);
}

/** Of that very session, not of its subtasks. */
function dropSessionRequests<Request extends WaitingRequest>(
  queue: readonly Request[],
  sessionID: string,
): readonly Request[] {
  return queue.filter((request) => request.sessionID !== sessionID);
}

/** The one that the open chat shows: its subtasks' requests are its own. */
function visibleRequest<Request extends WaitingRequest>(
  queue: readonly Request[],
  chat: AnsweringChat,
  kinship: Kinship,
): Request | null {
  return (chat && queue.find(({ sessionID }) => kinship.rootOf(sessionID) === chat.sessionID)) ?? null;
}

export const queuePermission = queueRequest<PermissionRequest>;
export const dropPermission = dropRequest<PermissionRequest>;
export const dropSessionPermissions = dropSessionRequests<PermissionRequest>;
export const visiblePermission = visibleRequest<PermissionRequest>;

export const queueQuestion = queueRequest<QuestionRequest>;
export const dropQuestion = dropRequest<QuestionRequest>;
export const dropSessionQuestions = dropSessionRequests<QuestionRequest>;
export const visibleQuestion = visibleRequest<QuestionRequest>;

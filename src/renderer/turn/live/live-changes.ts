/*
 * Pure steps from which changes of the live state are put together. None of them alters the state
 * it is given, and those that drop something return that same object when there was nothing to
 * drop, so a caller can tell by identity whether anything changed.
 */
import { dropSessionPermissions, dropSessionQuestions } from '../../permissions/request-queue.ts';
import { type LiveState, type LiveThread, type RootOf, threadOf } from './live-state.ts';

/** When something happened, and which sessions belong together by then. */
export interface Moment {
  readonly at: number;
  readonly rootOf: RootOf;
}

/**
 * A chat without an entry starts from the resting values of `threadOf`. The result is a new object
 * even if `change` brings nothing new, so whoever wants to keep the old one compares first.
 */
export function changeThread(state: LiveState, root: string, change: Partial<LiveThread>): LiveState {
  return { ...state, threads: { ...state.threads, [root]: { ...threadOf(state, root), ...change } } };
}

/** The chats of these sessions have changed in a way worth the person's attention. */
export function touch(
  state: LiveState,
  sessions: readonly { readonly sessionID: string }[],
  moment: Moment,
): LiveState {
  return sessions.reduce(
    (touched, { sessionID }) => changeThread(touched, moment.rootOf(sessionID), { lastActivityAt: moment.at }),
    state,
  );
}

/** The state itself where nothing was dropped. */
export function withFewerRequests(
  state: LiveState,
  { permissions, questions }: Partial<Pick<LiveState, 'permissions' | 'questions'>>,
): LiveState {
  // Only lengths are compared, so the lists must be what is left of the state's own: another list
  // of equal length would be ignored.
  const fewerPermissions = permissions && permissions.length < state.permissions.length;
  const fewerQuestions = questions && questions.length < state.questions.length;
  if (!fewerPermissions && !fewerQuestions) return state;
  return { ...state, ...(fewerPermissions && { permissions }), ...(fewerQuestions && { questions }) };
}

export function dropRequestsOf(state: LiveState, sessionID: string): LiveState {
  return withFewerRequests(state, {
    permissions: dropSessionPermissions(state.permissions, sessionID),
    questions: dropSessionQuestions(state.questions, sessionID),
  });
}

export function dropThread(state: LiveState, root: string): LiveState {
  if (!(root in state.threads)) return state;
  const { [root]: _, ...threads } = state.threads;
  return { ...state, threads };
}

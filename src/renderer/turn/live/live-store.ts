/*
 * Holds the live state and the kinship of the sessions in one observable. Changes of the live
 * state go through `dispatch`, which gives the reducer a `rootOf` that reads the kinship, and sets
 * the store only if another object comes back. The kinship is changed in place, so subscribers can
 * tell a change of it by the revision number.
 */
import { type KinshipUpdate, type SessionKin, SessionKinship } from '../../../shared/session-kinship.ts';
import { createObservable, type Observable } from '../../state/observable.ts';
import { EMPTY_LIVE_STATE, type LiveState } from './live-state.ts';
import { type LiveAction, reduceLive } from './reduce-live.ts';

export interface LiveStoreState {
  readonly live: LiveState;
  readonly kinship: SessionKinship;
  /** Raised with every change of the kinship, which stays the same object. */
  readonly kinshipRevision: number;
}

/**
 * The change gets the present queue and returns the next one; returning the same array leaves the
 * state as it is.
 */
type ChangeQueue<Queue> = (change: (queue: Queue) => Queue) => void;

/** What every chat does right now, told by the engine's events. */
export interface LiveStore extends Observable<LiveStoreState> {
  /** Takes the engine's list of sessions. */
  seedKinship(sessions: readonly SessionKin[]): void;
  applyKinship(update: KinshipUpdate): void;
  dispatch(action: LiveAction): void;
  readonly updatePermissions: ChangeQueue<LiveState['permissions']>;
  readonly updateQuestions: ChangeQueue<LiveState['questions']>;
}

export function createLiveStore(): LiveStore {
  const kinship = new SessionKinship();
  const store = createObservable<LiveStoreState>({ live: EMPTY_LIVE_STATE, kinship, kinshipRevision: 0 });
  const raiseRevision = () => store.set({ kinshipRevision: store.state.kinshipRevision + 1 });

  function dispatch(action: LiveAction): void {
    const live = reduceLive(store.state.live, action, (sessionID) => kinship.rootOf(sessionID));
    if (live !== store.state.live) store.set({ live });
  }

  // Adds the methods to the observable itself rather than to a copy, so the functions above and
  // the callers share one state.
  return Object.assign(store, {
    dispatch,
    seedKinship(sessions: readonly SessionKin[]) {
      kinship.seed(sessions);
      raiseRevision();
    },
    applyKinship(update: KinshipUpdate) {
      const sessionID = update.kind === 'record' ? update.kin.id : update.sessionID;
      // Read before `apply`, which changes the kinship in place. An update that leaves the
      // session's parent as it was raises no revision.
      const before = kinship.parentOf(sessionID);
      kinship.apply(update);
      if (kinship.parentOf(sessionID) !== before) raiseRevision();
    },
    updatePermissions(change: (queue: LiveState['permissions']) => LiveState['permissions']) {
      dispatch({ type: 'permissions', queue: change(store.state.live.permissions), at: Date.now() });
    },
    updateQuestions(change: (queue: LiveState['questions']) => LiveState['questions']) {
      dispatch({ type: 'questions', queue: change(store.state.live.questions), at: Date.now() });
    },
  });
}

/**
 * Counts chats, not sessions: one chat with its own session and two subtasks running counts as 1.
 */
export function countRunningTurns({ live }: Pick<LiveStoreState, 'live'>): number {
  return Object.values(live.threads).filter(({ running }) => running.length > 0).length;
}

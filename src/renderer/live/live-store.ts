/*
 * Keeps one observable with what the chats are doing and with the family tree of sessions, and
 * feeds both from the engine's event stream. Each event changes the kinship first and only then
 * goes through the reducer, which asks that kinship for a session's root, so the order inside
 * `take` matters. Beside the store, the feed holds its own map of sessions at work, which serves
 * to ask about them again once the stream has resumed. File decisions and the engine's state come
 * in through subscriptions of their own and end as dispatched actions too.
 */
import { type RelayedEvent, turnStatusOf } from '../../shared/engine-event.ts';
import type { SessionRef } from '../../shared/engine-session.ts';
import {
  type KinshipUpdate,
  readSessionKinshipUpdate,
  type SessionKin,
  SessionKinship,
} from '../../shared/session-kinship.ts';
import { engineEventHub, STREAM_RESUMED_EVENT } from '../engine/engine-event-hub.ts';
import { turnActivity } from '../engine/turn-activity.ts';
import { bridge } from '../page-bridge.ts';
import { createObservable, type Observable } from '../state/observable.ts';
import { fileDecisions } from '../turn/following/outgoing-send.ts';
import { EMPTY_LIVE_STATE, type LiveState } from './live-state.ts';
import { type LiveAction, reduceLive } from './reduce-live.ts';

export interface LiveStoreState {
  readonly live: LiveState;
  readonly kinship: SessionKinship;
  /** Raised with every change of the kinship, which stays the same object. */
  readonly kinshipRevision: number;
}

/** What every chat does right now, told by the engine's events. */
export interface LiveStore extends Observable<LiveStoreState> {
  /** Takes the engine's list of sessions. */
  seedKinship(sessions: readonly SessionKin[]): void;
  applyKinship(update: KinshipUpdate): void;
  dispatch(action: LiveAction): void;
}

export function createLiveStore(): LiveStore {
  const kinship = new SessionKinship();
  const store = createObservable<LiveStoreState>({ live: EMPTY_LIVE_STATE, kinship, kinshipRevision: 0 });
  // The kinship is changed in place, so its reference tells subscribers nothing; this number is
  // what differs.
  const raiseRevision = () => store.set({ kinshipRevision: store.state.kinshipRevision + 1 });

  function dispatch(action: LiveAction): void {
    const live = reduceLive(store.state.live, action, (sessionID) => kinship.rootOf(sessionID));
    // `reduceLive` returns the very same object where nothing changed, so comparing references is
    // enough to spare subscribers an empty update.
    if (live !== store.state.live) store.set({ live });
  }

  return Object.assign(store, {
    dispatch,
    seedKinship(sessions: readonly SessionKin[]) {
      kinship.seed(sessions);
      raiseRevision();
    },
    applyKinship(update: KinshipUpdate) {
      const sessionID = update.kind === 'record' ? update.kin.id : update.sessionID;
      const before = kinship.parentOf(sessionID);
      kinship.apply(update);
      // Only a changed parent counts: a record that repeats the known parent leaves the revision
      // alone.
      if (kinship.parentOf(sessionID) !== before) raiseRevision();
    },
  });
}

/**
 * Counts chats, not sessions: a root whose `running` holds itself and two child sessions adds 1,
 * not 3.
 */
export function countRunningTurns({ live }: Pick<LiveStoreState, 'live'>): number {
  return Object.values(live.threads).filter(({ running }) => running.length > 0).length;
}

/** Tells the store of the engine's events, until the returned function is called. */
export function feedLiveStore(store: LiveStore): () => void {
  // The stored object also serves as a token: each new sign of work puts a fresh one in its place.
  const atWork = new Map<string, SessionRef>();

  const take = (event: RelayedEvent) => {
    const kin = readSessionKinshipUpdate(event);
    if (kin) store.applyKinship(kin);
    store.dispatch({ type: 'event', event, at: Date.now() });
  };

  function noteWork(event: RelayedEvent): void {
    const { sessionID, directory } = event;
    const status = turnStatusOf(event);
    if (sessionID === null || status === null) return;
    if (status === 'idle') atWork.delete(sessionID);
    else atWork.set(sessionID, { sessionID, directory: directory ?? '' });
  }

  /** A turn that ended while the event stream was away would run for ever here. A failure leaves it to the next gap. */
  async function settle(session: SessionRef): Promise<void> {
    const status = await bridge().chat.sessionStatus(session);
    const { sessionID, directory } = session;
    // Compared by identity, because events may arrive while the question is open. If the session
    // ended or showed work again meanwhile, the map holds nothing or another object, and this
    // answer is out of date.
    if (!status.ok || status.value !== 'idle' || atWork.get(sessionID) !== session) return;
    atWork.delete(sessionID);
    // Goes the same way as a real end of turn, so the reducer needs no special case for it.
    take({ type: 'session.idle', sessionID, directory, properties: { sessionID } });
    turnActivity().end(sessionID);
  }

  const takeFileDecisions = () =>
    store.dispatch({ type: 'file-decisions', sessions: fileDecisions.state.sessions, at: Date.now() });
  takeFileDecisions();

  const ends = [
    fileDecisions.subscribe(takeFileDecisions),
    engineEventHub().subscribe((event) => {
      noteWork(event);
      take(event);
      if (event !== STREAM_RESUMED_EVENT) return;
      // Each question runs on its own, so one that fails holds up none of the others and keeps its
      // entry in the map.
      for (const session of atWork.values()) settle(session).catch(() => {});
    }),
    bridge().chat.onEngineStateChanged(({ status }) => {
      if (status === 'ready') return;
      // An answer still on its way from `settle` then finds no entry and is dropped.
      atWork.clear();
      store.dispatch({ type: 'engine-down' });
    }),
  ];
  return () => {
    for (const end of ends) end();
  };
}

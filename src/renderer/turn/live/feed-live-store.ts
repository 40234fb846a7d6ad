/*
 * Passes the engine's events on to the live store and keeps a map of the sessions at work beside
 * it. The map serves to find turns whose end was missed: when the event stream resumes, each
 * session in it is asked for its status, and an idle one gets an idle event made here. When the
 * engine is no longer ready, the map is emptied and the store is told that the engine is down.
 */
import type { SessionRef } from '../../../shared/chat-session.ts';
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { readSessionKinshipUpdate } from '../../../shared/session-kinship.ts';
import { turnStatusOf } from '../../../shared/turn-status.ts';
import { bridge } from '../../bridge.ts';
import { parsePermissionRequest } from '../../permissions/permission-request.ts';
import { queuePermission } from '../../permissions/request-queue.ts';
import { engineEventHub, STREAM_RESUMED_EVENT } from '../following/engine-event-hub.ts';
import { turnActivity } from '../following/turn-activity.ts';
import type { LiveStore } from './live-store.ts';

/** Tells the store of the engine's events, until the returned function is called. */
export function feedLiveStore(store: LiveStore): () => void {
  const atWork = new Map<string, SessionRef>();

  const take = (event: RelayedEvent) => {
    // Kinship goes first, because the dispatch below resolves sessions to their chats with it.
    const kin = readSessionKinshipUpdate(event);
    if (kin) store.applyKinship(kin);
    store.dispatch({ type: 'event', event, at: Date.now() });
    const permission = parsePermissionRequest(event);
    if (permission) store.updatePermissions((queue) => queuePermission(queue, permission));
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
    // While the status was on its way, the session may have ended or reported work again. The map
    // then holds nothing or another object, and the old answer no longer counts.
    if (!status.ok || status.value !== 'idle' || atWork.get(sessionID) !== session) return;
    atWork.delete(sessionID);
    take({ type: 'session.idle', sessionID, directory, properties: { sessionID } });
    // The event made above reaches the store alone, not the hub, so the turn activity has to be
    // told separately.
    turnActivity().end(sessionID);
  }

  const ends = [
    engineEventHub().subscribe((event) => {
      noteWork(event);
      take(event);
      if (event === STREAM_RESUMED_EVENT) for (const session of atWork.values()) settle(session).catch(() => {});
    }),
    bridge().chat.onEngineStateChanged(({ status }) => {
      if (status === 'ready') return;
      atWork.clear();
      store.dispatch({ type: 'engine-down' });
    }),
  ];
  return () => {
    for (const end of ends) end();
  };
}

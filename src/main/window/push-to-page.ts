/*
 * Routes messages to the interface page by two ways: engine events pass through an event flow that
 * learns when each is taken, while all other keys go straight to the current window.
 */
import { IPC_CHANNELS, type Payload, type PushKey } from '../../bridge/channels.ts';
import type { Window } from '../../platform/window.ts';
import { createEventFlow } from '../engine/events/event-flow.ts';

/** Tells the interface page; dropped when there is no window. */
export type Push = <Key extends PushKey>(key: Key, payload: Payload<Key>) => void;

export function createPush(window: () => Window | null): Push {
  const send: Push = (key, payload) => window()?.page.push(IPC_CHANNELS[key], payload);
  const engineEvents = createEventFlow({
    send(event, taken) {
      const shown = window();
      // Without a window the event counts as taken at once, since no page will ever report it.
      if (shown) shown.page.push(IPC_CHANNELS.chatEngineEvent, event, taken);
      else taken();
    },
    tellMissed: () => send('chatEngineResumed', undefined),
  });
  return (key, payload) => {
    if (key === 'chatEngineEvent') return engineEvents.add(payload as Payload<'chatEngineEvent'>);
    if (key === 'chatEngineStateChanged') engineEvents.forget();
    send(key, payload);
  };
}

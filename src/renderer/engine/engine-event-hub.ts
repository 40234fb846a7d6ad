import type { RelayedEvent } from '../../shared/engine-event.ts';
import { bridge } from '../page-bridge.ts';

export type EngineEventListener = (event: RelayedEvent) => void;

export interface EngineEventHub {
  subscribe(listener: EngineEventListener): () => void;
}

/** The main process's subscription to the engine broke and is back; the events in between are lost. */
export const STREAM_RESUMED_EVENT = pageEvent('orvanta.stream.resumed');

/** The engine itself went away, and the running turn with it. */
export const ENGINE_LOST_EVENT = pageEvent('orvanta.engine.lost');

function pageEvent(type: string): RelayedEvent {
  return { type, sessionID: null, directory: null, properties: {} };
}

let hub: EngineEventHub | null = null;

/** The page's one subscription to the engine's events, which lasts as long as the page. */
export function engineEventHub(): EngineEventHub {
  hub ??= wireHub();
  return hub;
}

function wireHub(): EngineEventHub {
  const listeners = new Set<EngineEventListener>();
  const publish = (event: RelayedEvent) => {
    for (const listener of listeners) listener(event);
  };
  const { chat } = bridge();
  chat.onEngineEvent(publish);
  chat.onEngineResumed(() => publish(STREAM_RESUMED_EVENT));
  return {
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

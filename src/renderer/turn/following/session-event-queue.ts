import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { type EngineEventHub, engineEventHub, STREAM_RESUMED_EVENT } from '../../engine/engine-event-hub.ts';

/** The events of one session, kept from the moment it opens until its single reader takes them. */
export interface SessionEventQueue {
  /** The oldest event, or the next to arrive; null once the queue is closed and empty. */
  next(): Promise<RelayedEvent | null>;
  /** What else is there, up to a gap in the events: what follows one counts only once the history has been read. */
  drain(): RelayedEvent[];
  add(event: RelayedEvent): void;
  /** Drops what nobody has taken yet. */
  forget(): void;
  close(): void;
  /** Settles with the closing. */
  readonly closed: Promise<null>;
}

/** A reader that is so far behind does better to read the history. */
const MAX_BUFFERED = 20_000;

export function openSessionEventQueue(sessionID: string, signal: AbortSignal): SessionEventQueue {
  return sessionEventQueue(engineEventHub().subscribe, sessionID, signal);
}

export function sessionEventQueue(
  subscribe: EngineEventHub['subscribe'],
  sessionID: string,
  signal: AbortSignal,
): SessionEventQueue {
  const buffered: RelayedEvent[] = [];
  let wakeReader: ((event: RelayedEvent | null) => void) | null = null;
  let isClosed = false;
  let tellClosed = (_: null) => {};
  const closed = new Promise<null>((resolve) => {
    tellClosed = resolve;
  });

  const hand = (event: RelayedEvent | null) => {
    const wake = wakeReader;
    wakeReader = null;
    wake?.(event);
  };
  const add = (event: RelayedEvent) => {
    if (isClosed) return;
    if (wakeReader) return hand(event);
    if (buffered.length === MAX_BUFFERED) buffered.splice(0, MAX_BUFFERED, STREAM_RESUMED_EVENT);
    buffered.push(event);
  };
  const unsubscribe = subscribe((event) => {
    if (event.sessionID === sessionID || event === STREAM_RESUMED_EVENT) add(event);
  });
  const close = () => {
    if (isClosed) return;
    isClosed = true;
    unsubscribe();
    signal.removeEventListener('abort', close);
    hand(null);
    tellClosed(null);
  };
  signal.addEventListener('abort', close);
  if (signal.aborted) close();

  return {
    next() {
      const event = buffered.shift();
      if (event || isClosed) return Promise.resolve(event ?? null);
      return new Promise((resolve) => {
        wakeReader = resolve;
      });
    },
    drain() {
      const gap = buffered.indexOf(STREAM_RESUMED_EVENT);
      return buffered.splice(0, gap === -1 ? buffered.length : gap);
    },
    add,
    forget() {
      buffered.length = 0;
    },
    close,
    closed,
  };
}

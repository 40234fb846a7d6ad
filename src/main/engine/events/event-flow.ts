import { setTimeout as pause } from 'node:timers/promises';
import type { RelayedEvent } from '../../../shared/engine-event.ts';

/** So much may be under way to the page. */
const MAX_CHARS_AHEAD = 16_000_000;
/** Each event costs the page more than its length. */
const EVENT_COST_CHARS = 16_000;
/** So much of it one event takes up at most: after a large picture the answer goes on. */
const LARGEST_SHARE = 0.5;
/** The page reads a lot anew after a gap: one that can't keep up does so now and then only. */
const REST_MS = 1000;

/** What the engine's history doesn't tell again, or not to whoever doesn't ask for that very chat. */
const LASTING_EVENTS = /^(?:session\.(?:created|deleted|status|idle|error)$|permission\.|question\.|orvanta\.)/;

interface EventFlowDeps {
  /** Calls `taken` when the page has the event, or is gone. */
  send(event: RelayedEvent, taken: () => void): void;
  /** The page has missed events, and must read again what they told. */
  tellMissed(): void;
  readonly restMs?: number;
}

export interface EventFlow {
  add(event: RelayedEvent): void;
  /** The engine is another or gone: what it said of its sessions is no longer true. */
  forget(): void;
}

/**
 * Sends the engine's events to the page as fast as it takes them. For one that sleeps or has too much to do they would pile
 * up without end: then what it can read in the history is left out, and the rest waits, the latest of each kind.
 */
export function createEventFlow({ send, tellMissed, restMs = REST_MS }: EventFlowDeps): EventFlow {
  let charsAhead = 0;
  /** While the page is behind. */
  let waiting: Map<string, RelayedEvent> | null = null;

  const add = (event: RelayedEvent) => {
    if (waiting) return keep(event, waiting);
    const chars = Math.min(EVENT_COST_CHARS + charsIn(event.properties), MAX_CHARS_AHEAD * LARGEST_SHARE);
    charsAhead += chars;
    if (charsAhead > MAX_CHARS_AHEAD) waiting = new Map();
    send(event, () => {
      charsAhead -= chars;
      if (charsAhead === 0 && waiting) void goOn();
    });
  };

  const goOn = async () => {
    await pause(restMs, undefined, { ref: false });
    const late = waiting ?? new Map<string, RelayedEvent>();
    waiting = null;
    tellMissed();
    for (const event of late.values()) add(event);
  };

  return {
    add,
    forget() {
      for (const [kind, { type }] of waiting ?? []) if (!type.startsWith('orvanta.')) waiting?.delete(kind);
    },
  };
}

function keep(event: RelayedEvent, waiting: Map<string, RelayedEvent>): void {
  const { type, sessionID, properties } = event;
  if (!LASTING_EVENTS.test(type)) return;
  const kind = JSON.stringify([type, sessionID, properties.id, properties.requestID]);
  // Taken out first: the order is that of the latest ones.
  waiting.delete(kind);
  waiting.set(kind, event);
}

function charsIn(value: unknown): number {
  if (typeof value === 'string') return value.length;
  if (typeof value !== 'object' || value === null) return 0;
  return Object.values(value).reduce<number>((chars, member) => chars + charsIn(member), 0);
}

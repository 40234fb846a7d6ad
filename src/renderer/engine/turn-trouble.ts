import { type RelayedEvent, turnStatusOf } from '../../shared/engine-event.ts';
import { recordOf, stampOf, textOf } from './engine-record.ts';

/** Silence that is long enough to wonder. */
export const MODEL_SILENT_MS = 12_000;

/** In the reason of a trouble: no answer comes through. */
const CONNECTION_LOST_MARKERS: readonly string[] = [
  'Cannot connect to API',
  'Connection reset by server',
  'socket connection was closed unexpectedly',
];

export const isConnectionLost = (reason: string) => CONNECTION_LOST_MARKERS.some((marker) => reason.includes(marker));

const NOT_CONNECTED =
  /cannot connect to api|fetch failed|failed to fetch|network connection lost|\b(?:ETIMEDOUT|ECONNREFUSED)\b/i;
const BROKEN_OFF = /connection reset|\bECONNRESET\b|socket hang up|other side closed|closed unexpectedly/i;

/** Whether an answer broke off, by the engine's own words. */
export const isBrokenOff = (words: string) => BROKEN_OFF.test(words);

/**
 * Whether the engine found no way to the server, by its own words. Once the server has taken a question, it is the model
 * that doesn't answer; a server that has gone meanwhile shows at the next attempt.
 */
export function isServerAway(words: string): boolean {
  return NOT_CONNECTED.test(words) && !isBrokenOff(words);
}

/** The engine can't reach the model and tries again. */
export interface TurnTrouble {
  readonly attempt: number;
  /** As the engine says it. */
  readonly reason: string;
  /** Until the next attempt. */
  readonly waitMs?: number;
}

/**
 * What an event tells of its chat: the trouble that it is in, or that there is none any more. Null for other events: while
 * the engine tries again it counts as busy, and only what the model writes shows that it was reached.
 */
export function readTurnTrouble(
  event: RelayedEvent,
  now: number,
): { readonly sessionID: string; readonly trouble: TurnTrouble | null } | null {
  const { sessionID, properties } = event;
  if (!sessionID) return null;
  const status = turnStatusOf(event);
  if (status === 'idle' || isWriting(event)) return { sessionID, trouble: null };
  if (status !== 'retry') return null;
  const { next: nextAt, attempt, message } = recordOf(properties.status) ?? {};
  const next = stampOf(nextAt);
  const trouble = {
    attempt: stampOf(attempt) ?? 1,
    reason: textOf(message) ?? '',
    ...(next !== null && { waitMs: Math.max(0, next - now) }),
  };
  return { sessionID, trouble };
}

const WRITTEN = new Set<unknown>(['text', 'reasoning', 'tool']);

/** A part that ends may be one that the lost connection cut off. */
function isWriting({ type, properties }: RelayedEvent): boolean {
  if (type === 'message.part.delta') return true;
  const part = type === 'message.part.updated' ? recordOf(properties.part) : null;
  return part !== null && WRITTEN.has(part.type) && stampOf(recordOf(part.time)?.end) === null;
}

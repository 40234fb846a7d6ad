import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { recordOf, stampOf, textOf } from '../messages/engine-record.ts';

/** Silence that is long enough to wonder. */
export const MODEL_SILENT_MS = 12_000;

/** In the reason of a trouble: the model's server can't be reached. */
export const CONNECTION_LOST_MARKERS: readonly string[] = [
  'Cannot connect to API',
  'Connection reset by server',
  'socket connection was closed unexpectedly',
];

/** The engine can't reach the model and tries again. */
export interface TurnTrouble {
  readonly attempt: number;
  /** As the engine says it. */
  readonly reason: string;
  /** Until the next attempt. */
  readonly waitMs?: number;
}

/** What a status event tells of its chat: the trouble that it is in, or that there is none. Null for other events. */
export function readTurnTrouble(
  { type, sessionID, properties }: RelayedEvent,
  now: number,
): { readonly sessionID: string; readonly trouble: TurnTrouble | null } | null {
  const status = type === 'session.status' ? recordOf(properties.status) : null;
  if (!sessionID || status === null) return null;
  if (status.type !== 'retry') return { sessionID, trouble: null };
  const next = stampOf(status.next);
  const trouble = {
    attempt: stampOf(status.attempt) ?? 1,
    reason: textOf(status.message) ?? '',
    ...(next !== null && { waitMs: Math.max(0, next - now) }),
  };
  return { sessionID, trouble };
}

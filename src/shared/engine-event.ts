import { asJsonObject, isJsonObject, type JsonObject } from '../contract/json-object.ts';

/** One event of the agent engine, as every process passes it on. */
export interface EngineEvent {
  readonly id: string | null;
  readonly type: string;
  readonly sessionID: string | null;
  readonly directory: string | null;
  readonly project: string | null;
  readonly properties: Readonly<Record<string, unknown>>;
}

/** What the interface learns of one. */
export type RelayedEvent = Pick<EngineEvent, 'type' | 'sessionID' | 'directory' | 'properties'>;

/** What the engine's event says of its session's turn ("busy", "retry", "idle"); null when it speaks of something else. */
export function turnStatusOf({ type, properties }: Pick<EngineEvent, 'type' | 'properties'>): string | null {
  if (type === 'session.idle') return 'idle';
  if (type !== 'session.status') return null;
  const status = asJsonObject(properties.status).type;
  return typeof status === 'string' ? status : null;
}

/** The engine ended the turn because it was asked to stop, which is no failure. */
export function abortedByEngine({ error }: Readonly<JsonObject>): boolean {
  return isJsonObject(error) && error.name === 'MessageAbortedError';
}

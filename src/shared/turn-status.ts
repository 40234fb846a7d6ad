import { asJsonObject } from '../contract/json-object.ts';
import type { EngineEvent } from './engine-event.ts';

/** What the engine's event says of its session's turn ("busy", "retry", "idle"); null when it speaks of something else. */
export function turnStatusOf({ type, properties }: Pick<EngineEvent, 'type' | 'properties'>): string | null {
  if (type === 'session.idle') return 'idle';
  if (type !== 'session.status') return null;
  const status = asJsonObject(properties.status).type;
  return typeof status === 'string' ? status : null;
}

import { isJsonObject } from '../../../contract/json-object.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';

/** Reads one frame of the engine's event stream; null for anything that is no event. */
export function normaliseEngineEvent(frame: unknown): EngineEvent | null {
  if (!isJsonObject(frame) || !isJsonObject(frame.payload)) return null;
  const { payload } = frame;
  const type = filledText(payload.type);
  if (type === null) return null;
  const properties = isJsonObject(payload.properties) ? payload.properties : {};
  return {
    id: filledText(payload.id),
    type,
    sessionID: filledText(properties.sessionID),
    directory: filledText(frame.directory),
    project: filledText(frame.project),
    properties,
  };
}

function filledText(value: unknown): string | null {
  return typeof value === 'string' && value !== '' ? value : null;
}

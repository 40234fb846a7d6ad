import { asJsonObject, isJsonObject } from '../../../contract/json-object.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import { firstText } from '../../../shared/first-text.ts';

/** Reads one frame of the engine's event stream; null for anything that is no event. */
export function normaliseEngineEvent(frame: unknown): EngineEvent | null {
  if (!isJsonObject(frame) || !isJsonObject(frame.payload)) return null;
  const { payload } = frame;
  const type = firstText(payload.type);
  if (type === null) return null;
  const properties = asJsonObject(payload.properties);
  return {
    id: firstText(payload.id),
    type,
    sessionID: firstText(properties.sessionID),
    directory: firstText(frame.directory),
    project: firstText(frame.project),
    properties,
  };
}

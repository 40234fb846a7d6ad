import type { JsonObject } from '../../../contract/json-object.ts';
import type { EngineEvent, RelayedEvent } from '../../../shared/engine-event.ts';
import { labelPermissionRequest, type PathKnowledge } from '../permissions/label-permission-request.ts';

export type EngineEventRelay = (event: EngineEvent) => RelayedEvent | Promise<RelayedEvent>;

/** Makes an engine event fit for the window: a permission request is labelled first, every other event passes as it is. */
export function engineEventRelay(knowledge: PathKnowledge): EngineEventRelay {
  return (event) => {
    const { type, sessionID, directory, properties } = event;
    if (type !== 'permission.asked') return { type, sessionID, directory, properties };
    const relayed = (metadata: JsonObject) => ({
      type,
      sessionID,
      directory,
      properties: { ...properties, metadata },
    });
    const metadata = labelPermissionRequest(event, knowledge);
    return metadata instanceof Promise ? metadata.then(relayed) : relayed(metadata);
  };
}

/**
 * Delivers items in the order in which they were given, though some are ready only later: what comes after one of those
 * waits for it. A failure costs its own item only.
 */
export function inEngineOrder<Item extends object>(
  deliver: (item: Item) => void,
  onFailure: (error: unknown) => void,
): (item: Item | Promise<Item>) => void {
  let last: Promise<void> | null = null;
  return (item) => {
    if (!last && !(item instanceof Promise)) return deliver(item);
    // Taken up at once: a failure must not stay without a handler until its turn comes.
    const outcome = Promise.resolve(item).then(
      (ready) => () => deliver(ready),
      (error: unknown) => () => onFailure(error),
    );
    const delivered: Promise<void> = (last ?? Promise.resolve())
      .then(async () => (await outcome)())
      .catch(onFailure)
      .finally(() => {
        if (last === delivered) last = null;
      });
    last = delivered;
  };
}

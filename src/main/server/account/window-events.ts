/*
 * Carries engine events to the window and rebuilds the permission requests it missed. A live event
 * is noted for its folder, turned into its relayed form and queued for delivery through the
 * connector calls. The folders noted on the way are what `pendingPermissions` later goes through,
 * so the two paths depend on the same `EngineFolders`.
 */
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { EngineEvent, RelayedEvent } from '../../../shared/engine-event.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { refusal, success } from '../../../shared/result.ts';
import type { EngineEventRelay } from '../../engine/permissions/engine-event-relay.ts';
import { EngineFolders } from '../../engine/permissions/engine-folders.ts';
import { inEngineOrder } from '../../engine/permissions/in-engine-order.ts';
import { pendingPermissionEvents } from '../../engine/permissions/pending-permission-events.ts';
import type { Logger } from '../../shell/log/logger.ts';
import type { ConnectorCallEnrichment } from '../../tools/gateway/connector-call-enrichment.ts';

interface WindowEventsDeps {
  readonly relay: EngineEventRelay;
  readonly connectorCalls: ConnectorCallEnrichment;
  /** What waits for the person in one folder. */
  readonly listPending: (folder: string) => Promise<ChatResult<unknown>>;
  readonly send: (event: RelayedEvent) => void;
  readonly logger: Logger;
}

/** What the window learns of the engine's work: events in their order, and the requests that it missed. */
export interface WindowEvents {
  pass(event: EngineEvent): void;
  pendingPermissions(): Promise<ChatResult<readonly RelayedEvent[]>>;
  /** Folders in which requests may wait. */
  readonly folders: EngineFolders;
}

export function createWindowEvents({
  relay,
  connectorCalls,
  listPending,
  send,
  logger,
}: WindowEventsDeps): WindowEvents {
  const folders = new EngineFolders();
  // A delivery that fails is logged as a warning here, so the caller of `pass` doesn't hear of it.
  const deliver = inEngineOrder<RelayedEvent>(
    (event) => connectorCalls.route(event, send),
    (error) => logger.warn(`Engine event was not delivered: ${messageOf(error)}`),
  );
  return {
    folders,
    pass(event) {
      // Noted before the event is relayed, so its folder is already known if relaying throws.
      folders.observe(event);
      deliver(relay(event));
    },
    async pendingPermissions() {
      try {
        // Missed requests go through `prepare` and are returned to the caller, whereas live ones
        // go through `route`, which is given `send`.
        const prepare = (event: RelayedEvent) => connectorCalls.prepare(event);
        return success(await pendingPermissionEvents({ folders: folders.list(), list: listPending, relay, prepare }));
      } catch (error) {
        // Failure becomes a refusal with its message, so the window gets a result and not a
        // rejected promise.
        return refusal(messageOf(error));
      }
    },
  };
}

import type { CheckpointDevice } from '../../../contract/checkpoint.ts';
import type { Logger } from '../../log/logger.ts';
import type { ThreadPresence } from '../threads/thread-ledger-store.ts';
import type { CheckpointOutcome, DeliverCheckpoint } from './checkpoint-delivery.ts';
import { buildTombstone } from './checkpoint-envelope.ts';
import type { PendingDeletionsStore } from './pending-deletions-store.ts';
import type { ServerCopies } from './server-copies.ts';

export interface ThreadDeletionsDeps {
  readonly device: CheckpointDevice;
  readonly pendingDeletions: PendingDeletionsStore;
  readonly presence: ThreadPresence;
  readonly copies: ServerCopies;
  readonly deliver: DeliverCheckpoint;
  readonly logger: Logger;
}

/** Deletes chats on the server. What waits for its confirmation is on the disk. */
export class ThreadDeletions {
  readonly #deps: ThreadDeletionsDeps;

  constructor(deps: ThreadDeletionsDeps) {
    this.#deps = deps;
  }

  /** Runs in the chat's lane. */
  async deliver(threadID: string): Promise<CheckpointOutcome> {
    const { device, pendingDeletions, presence, copies, deliver, logger } = this.#deps;
    // The attempt before this one has got through.
    if (!pendingDeletions.has(threadID)) return 'ok';
    const outcome = await deliver(await buildTombstone(threadID, device));
    copies.forget(threadID);
    // Also after a refusal the server still has the chat, and would show it on the person's other devices.
    if (outcome !== 'ok' && outcome !== 'deleted') {
      logger.warn(`Tombstone of ${threadID} undelivered (${outcome}); queued for retry`);
      return outcome;
    }
    logger.info(`Tombstoned thread ${threadID}`);
    presence.noteDeleted(threadID);
    pendingDeletions.forget(threadID);
    return outcome;
  }
}

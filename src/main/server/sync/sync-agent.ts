import type { WatermarkEntry } from '../../../contract/checkpoint.ts';
import { createListeners, type Dispose } from '../../../platform/listeners.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import { createLanes } from '../../../shared/lanes.ts';
import { limitRunning } from '../../../shared/limit-running.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { ThreadPresence } from '../threads/thread-ledger-store.ts';
import {
  type CheckpointDeliveryDeps,
  type CheckpointOutcome,
  createCheckpointDelivery,
} from './checkpoint-delivery.ts';
import type { ThreadRef } from './engine-thread.ts';
import type { PendingDeletionsStore } from './pending-deletions-store.ts';
import { ServerCopies } from './server-copies.ts';
import { ThreadCheckpoints, type ThreadCheckpointsDeps } from './thread-checkpoints.ts';
import { ThreadDeletions } from './thread-deletions.ts';

/** So many chats are sent at once when all of them are looked through, and so many read. */
const BACKFILL_CONCURRENCY = 4;

export interface SyncAgentDeps
  extends CheckpointDeliveryDeps,
    Pick<ThreadCheckpointsDeps, 'device' | 'chatsRoot' | 'reader' | 'mirror' | 'forkLink' | 'coversRecord'> {
  listThreads(): Promise<readonly ThreadRef[]>;
  readonly presence: ThreadPresence;
  /** Deletions that the server hasn't confirmed. */
  readonly pendingDeletions: PendingDeletionsStore;
  /** Deletions that wait for the engine. */
  readonly engineDeletions?: Pick<PendingDeletionsStore, 'has'>;
  readonly isTemporary?: (sessionID: string) => boolean;
}

/** Keeps the server's copies of the account's chats like the engine's own. */
export class SyncAgent {
  /** Everything that is written to the server about one chat goes through here. */
  readonly inThreadLane = createLanes();
  readonly #deps: SyncAgentDeps;
  readonly #copies = new ServerCopies();
  /** Chats with an ended turn whose checkpoint hasn't begun: it takes in the turns that end until then. */
  readonly #endedTurns = new Set<string>();
  readonly #deletions: ThreadDeletions;
  readonly #checkpoints: ThreadCheckpoints;
  /** Limits of their own: a chat that the server has whole, and its edits, needn't wait for long uploads of others. */
  readonly #comparing = limitRunning(BACKFILL_CONCURRENCY);
  readonly #sending = limitRunning(BACKFILL_CONCURRENCY);
  readonly #synced = this.#listeners<string>('Thread-synced');
  readonly #presenceLearned = this.#listeners('Presence-learned');
  readonly #unsyncable = this.#listeners<string>('Thread-unsyncable');
  readonly #deleted = this.#listeners<string>('Thread-deleted');

  constructor(deps: SyncAgentDeps) {
    this.#deps = deps;
    const { presence } = deps;
    const shared = { ...deps, copies: this.#copies, deliver: createCheckpointDelivery(deps) };
    this.#deletions = new ThreadDeletions(shared);
    this.#checkpoints = new ThreadCheckpoints({
      ...shared,
      isLeftAlone: (threadID) => this.#isLeftAlone(threadID),
      onSynced: (threadID) => {
        presence.confirm(threadID);
        this.#synced.tell(threadID);
      },
      onUnsyncable: (threadID) => this.#unsyncable.tell(threadID),
      onDeletedElsewhere: (threadID) => this.#noteDeletedElsewhere(threadID),
    });
  }

  /** Sends a chat when its turn is over. */
  handleEvent({ type, sessionID, directory }: Pick<EngineEvent, 'type' | 'sessionID' | 'directory'>): void {
    if (type !== 'session.idle' || !sessionID || this.#isLeftAlone(sessionID)) return;
    if (this.#endedTurns.has(sessionID)) return;
    this.#endedTurns.add(sessionID);
    const place = { sessionID, directory: directory ?? '' };
    this.#queue(sessionID, async () => {
      this.#endedTurns.delete(sessionID);
      const outcome = await this.#checkpoints.afterTurn(place);
      if (outcome === 'terminal') this.#queue(sessionID, () => this.#checkpoints.sendAnew(place));
    });
  }

  /** Brings the server in line after anything may have been missed. Done when all of it is queued. Never fails. */
  async reconcile(): Promise<void> {
    const { mirror, presence, pendingDeletions, logger } = this.#deps;
    const askedAt = performance.now();
    const mark = presence.mark();
    let watermarks: readonly WatermarkEntry[] | null;
    try {
      watermarks = await mirror.watermarks();
    } catch (error) {
      logger.warn(`Reconcile could not read watermarks: ${messageOf(error)}`);
      return;
    }
    if (watermarks) {
      const ids = watermarks.map(({ thread_id }) => thread_id);
      presence.replaceAll(ids, mark);
      this.#presenceLearned.tell();
      this.#reanchor(await this.#localThreads(), watermarks, askedAt);
    }
    for (const threadID of pendingDeletions.list()) {
      this.#queue(threadID, () => this.#deletions.deliver(threadID));
    }
  }

  /** Gives what came of it when the server has been tried; an undelivered deletion is tried again later. */
  deleteThread(sessionID: string): Promise<CheckpointOutcome> {
    // Written before anything is tried: what runs in the lane may take a minute, and the application may be closed.
    this.#deps.pendingDeletions.remember(sessionID);
    return this.inThreadLane(sessionID, () => this.#deletions.deliver(sessionID));
  }

  /** The server has taken in the whole chat. */
  onThreadSynced(listener: (threadID: string) => void): Dispose {
    return this.#synced.add(listener);
  }

  /** The server has said which chats it holds. */
  onPresenceLearned(listener: () => void): Dispose {
    return this.#presenceLearned.add(listener);
  }

  /** The server refuses the chat for good. */
  onThreadUnsyncable(listener: (threadID: string) => void): Dispose {
    return this.#unsyncable.add(listener);
  }

  /** The chat was deleted from another device; here it stays, but is no longer sent. */
  onThreadDeletedElsewhere(listener: (threadID: string) => void): Dispose {
    return this.#deleted.add(listener);
  }

  #reanchor(threads: readonly ThreadRef[], watermarks: readonly WatermarkEntry[], askedAt: number): void {
    const checkpoints = this.#checkpoints;
    const { presence } = this.#deps;
    const held = new Map(watermarks.map((watermark) => [watermark.thread_id, watermark]));
    let isStopped = false;
    for (const thread of threads) {
      const { sessionID, parentID, temporary } = thread;
      if (temporary || this.#isLeftAlone(sessionID)) continue;
      const watermark = held.get(sessionID);
      if (watermark) {
        this.#queue(sessionID, async () => {
          const hasDiverged = await this.#comparing(() => checkpoints.hasDiverged(thread, watermark, askedAt));
          if (hasDiverged) await this.#sending(() => checkpoints.sendAnew(thread));
        });
      } else if (parentID === null) {
        const isNeedless = () => isStopped || presence.has(sessionID);
        const send = async () => {
          const outcome = await checkpoints.sendFirst(thread, isNeedless);
          if (outcome === 'unauthorized' || outcome === 'failed') isStopped = true;
        };
        this.#queue(sessionID, () => this.#sending(send));
      }
    }
  }

  /** Chats that the server didn't take before come last: one that it never takes must not keep it from the others. */
  async #localThreads(): Promise<readonly ThreadRef[]> {
    const { listThreads, logger } = this.#deps;
    try {
      const threads = await listThreads();
      const inDoubt = ({ sessionID }: ThreadRef) => this.#copies.isInDoubt(sessionID);
      return [...threads.filter((thread) => !inDoubt(thread)), ...threads.filter(inDoubt)];
    } catch (error) {
      logger.warn(`Reconcile could not list local threads: ${messageOf(error)}`);
      return [];
    }
  }

  /** Whether the server gets nothing of the chat, or nothing more. */
  #isLeftAlone(threadID: string): boolean {
    const { presence, pendingDeletions, engineDeletions, isTemporary } = this.#deps;
    return (
      presence.isDeleted(threadID) ||
      pendingDeletions.has(threadID) ||
      engineDeletions?.has(threadID) === true ||
      isTemporary?.(threadID) === true
    );
  }

  #noteDeletedElsewhere(threadID: string): void {
    if (this.#deps.presence.isDeleted(threadID)) return;
    this.#copies.forget(threadID);
    this.#deps.logger.info(`Thread ${threadID} was deleted on the server; it stops syncing from here`);
    this.#deleted.tell(threadID);
    this.#deps.presence.noteDeleted(threadID);
  }

  #queue(threadID: string, task: () => Promise<unknown>): void {
    this.inThreadLane(threadID, task).catch((error: unknown) => {
      this.#deps.logger.error(`Sync of thread ${threadID} failed: ${messageOf(error)}`);
    });
  }

  #listeners<Event = void>(name: string) {
    return createListeners<Event>((error) => {
      this.#deps.logger.warn(`${name} listener failed: ${messageOf(error)}`);
    });
  }
}

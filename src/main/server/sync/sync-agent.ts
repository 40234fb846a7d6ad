import type { WatermarkEntry } from '../../../contract/checkpoint.ts';
import { createListeners, type Dispose } from '../../../platform/listeners.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import { createLanes } from '../../../shared/lanes.ts';
import { limitRunning } from '../../../shared/limit-running.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { BackOff, type BackOffTiming } from '../threads/back-off.ts';
import type { ThreadPresence } from '../threads/thread-ledger-store.ts';
import { ChatChanges } from './chat-changes.ts';
import {
  type CheckpointDeliveryDeps,
  type CheckpointOutcome,
  createCheckpointDelivery,
  quietPause,
} from './checkpoint-delivery.ts';
import type { ThreadRef } from './engine-thread.ts';
import type { PendingDeletionsStore } from './pending-deletions-store.ts';
import { ServerCopies } from './server-copies.ts';
import { type SendingOutcome, ThreadCheckpoints, type ThreadCheckpointsDeps } from './thread-checkpoints.ts';
import { ThreadDeletions } from './thread-deletions.ts';

/** So many chats are sent at once when all of them are looked through, and so many read. */
const BACKFILL_CONCURRENCY = 4;
/** After these the chat may well get through later. */
const WAITS: ReadonlySet<SendingOutcome> = new Set(['failed', 'unauthorized', 'unread']);
const RETRY_TIMING: BackOffTiming = { drainBaseMs: 1000, drainMaxMs: 300_000 };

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
  readonly retryTiming?: BackOffTiming;
}

type Place = Pick<ThreadRef, 'sessionID' | 'directory'>;

/** Keeps the server's copies of the account's chats like the engine's own. */
export class SyncAgent {
  /** Everything that is written to the server about one chat goes through here. */
  readonly inThreadLane = createLanes();
  readonly #deps: SyncAgentDeps;
  readonly #copies = new ServerCopies();
  /** Chats with an ended turn whose checkpoint hasn't begun: it takes in the turns that end until then. */
  readonly #endedTurns = new Set<string>();
  readonly #changes: ChatChanges;
  /** Chats that the server couldn't take. */
  readonly #owed = new Set<string>();
  /** Since all chats were last compared with the server's copies, something may have been missed. */
  #owesAll = false;
  /** Looks and sendings that aren't over: what comes of them is waited for before anything is tried again. */
  #underWay = 0;
  readonly #backOff: BackOff;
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
    const { presence, pause = quietPause, retryTiming = RETRY_TIMING } = deps;
    this.#changes = new ChatChanges({
      onTurnEnded: (place) => this.#sendAfterTurn(place),
      onChanged: (place, changedAt) => this.#sendAfterChange(place, changedAt),
      pause,
    });
    this.#backOff = new BackOff(retryTiming, () => void this.#attempt(() => this.#bringInLine('owed')));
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

  /** Sends a chat when its turn is over, and when it was changed between two turns: renamed, taken back, branched off. */
  handleEvent(event: Pick<EngineEvent, 'type' | 'sessionID' | 'directory' | 'properties'>): void {
    this.#changes.handle(event);
  }

  /** Brings the server in line after anything may have been missed. Done when all of it is queued. Never fails. */
  reconcile(): Promise<void> {
    this.#owesAll = true;
    this.#changes.forgetTurns();
    return this.#attempt(() => this.#bringInLine('all'));
  }

  /** Tries at once what waits: the server answers again. */
  noteServerBack(): void {
    this.#backOff.hurry();
  }

  /** What is under way runs to its end; nothing is tried again. */
  dispose(): void {
    this.#backOff.dispose();
  }

  #sendAfterTurn(place: Place): void {
    const { sessionID } = place;
    if (this.#endedTurns.has(sessionID) || this.#isLeftAlone(sessionID)) return;
    this.#endedTurns.add(sessionID);
    this.#queue(sessionID, async () => {
      this.#endedTurns.delete(sessionID);
      const outcome = await this.#checkpoints.afterTurn(place);
      if (outcome === 'terminal') this.#queue(sessionID, () => this.#checkpoints.sendAnew(place));
      return outcome;
    });
  }

  #sendAfterChange(place: Place, changedAt: number): void {
    const { presence } = this.#deps;
    const { sessionID } = place;
    this.#queue(sessionID, async () => {
      if (this.#copies.agreesSince(sessionID, changedAt)) return null;
      if (presence.has(sessionID)) return this.#checkpoints.afterTurn(place);
      return this.#checkpoints.sendFirst(place);
    });
  }

  async #bringInLine(what: 'all' | 'owed'): Promise<void> {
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
      this.#reanchor(await this.#dueThreads(what), watermarks, askedAt);
    }
    // Without a session, each try would ask the person to sign in.
    if (!watermarks && what === 'owed') return;
    for (const threadID of pendingDeletions.list()) {
      this.#queue(threadID, () => this.#deletions.deliver(threadID));
    }
  }

  /** Gives what came of it when the server has been tried; an undelivered deletion is tried again later. */
  deleteThread(sessionID: string): Promise<CheckpointOutcome> {
    // Written before anything is tried: what runs in the lane may take a minute, and the application may be closed.
    this.#deps.pendingDeletions.remember(sessionID);
    return this.#attempt(() => this.inThreadLane(sessionID, () => this.#deletions.deliver(sessionID)));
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
    const held = new Map(watermarks.map((watermark) => [watermark.thread_id, watermark]));
    let isStopped = false;
    for (const thread of threads) {
      const { sessionID, parentID, temporary } = thread;
      // What belongs to a deleted chat goes with it.
      if (temporary || this.#isLeftAlone(sessionID) || (parentID !== null && this.#isLeftAlone(parentID))) continue;
      const watermark = held.get(sessionID);
      if (watermark) {
        this.#queue(sessionID, async () => {
          const hasDiverged = await this.#comparing(() => checkpoints.hasDiverged(thread, watermark, askedAt));
          return hasDiverged ? this.#sending(() => checkpoints.sendAnew(thread)) : null;
        });
      } else {
        const send = async () => {
          // What has begun goes on: a chat that is slow to read would else never get past one that is always refused.
          if (isStopped) return 'failed';
          const outcome = await checkpoints.sendFirst(thread);
          if (outcome === 'failed' || outcome === 'unauthorized') isStopped = true;
          return outcome;
        };
        this.#queue(sessionID, () => this.#sending(send));
      }
    }
  }

  /** Chats that the server didn't take before come last: one that it never takes must not keep it from the others. */
  async #dueThreads(what: 'all' | 'owed'): Promise<readonly ThreadRef[]> {
    const { listThreads, logger } = this.#deps;
    try {
      const listed = await listThreads();
      const isAll = this.#owesAll || what === 'all';
      const threads = isAll ? listed : listed.filter(({ sessionID }) => this.#owed.has(sessionID));
      this.#owesAll = false;
      this.#owed.clear();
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

  #queue(threadID: string, task: () => Promise<SendingOutcome>): void {
    const send = async () => {
      const outcome = await this.inThreadLane(threadID, task);
      if (WAITS.has(outcome)) this.#owed.add(threadID);
      else this.#owed.delete(threadID);
    };
    this.#attempt(send).catch((error: unknown) => {
      this.#deps.logger.error(`Sync of thread ${threadID} failed: ${messageOf(error)}`);
    });
  }

  /** Once nothing is under way any more, what the server still hasn't got is tried again later. */
  async #attempt<Result>(task: () => Promise<Result>): Promise<Result> {
    this.#underWay += 1;
    try {
      return await task();
    } finally {
      this.#underWay -= 1;
      if (this.#underWay === 0) {
        const isAllThere = !this.#owesAll && this.#owed.size === 0 && this.#deps.pendingDeletions.list().length === 0;
        if (isAllThere) this.#backOff.succeeded();
        else this.#backOff.schedule();
      }
    }
  }

  #listeners<Event = void>(name: string) {
    return createListeners<Event>((error) => {
      this.#deps.logger.warn(`${name} listener failed: ${messageOf(error)}`);
    });
  }
}

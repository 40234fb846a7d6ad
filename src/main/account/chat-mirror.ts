/*
 * Wires the account's chats in the engine to their copies on the server. The sync agent sends
 * checkpoints and learns of chats deleted elsewhere, the edit queue sends changes to the list of
 * chats, and the sidebar reads and writes that list for the person. They share one ledger of
 * threads, and edits run in the sync agent's lane for the thread, so the two don't work on the
 * same thread at once. Events of the engine and a returning server set off a new reconciliation or
 * a new attempt at waiting edits. The stores keep state in memory, so they have to be flushed
 * before the end.
 */
import type { CheckpointDevice } from '../../contract/checkpoint.ts';
import type { Dispose } from '../../platform/listeners.ts';
import { createEngineThreads } from '../chat/sessions/engine-threads.ts';
import type { KnownChats } from '../chat/sessions/known-chats.ts';
import type { AccountPaths } from '../data-folder/account-paths.ts';
import type { OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import type { Logger } from '../log/logger.ts';
import { boxMirrorReader } from '../server/sync/box-mirror-reader.ts';
import { boxCheckpointPoster } from '../server/sync/checkpoint-delivery.ts';
import { ForkStore } from '../server/sync/fork-store.ts';
import { PendingDeletionsStore } from '../server/sync/pending-deletions-store.ts';
import { SyncAgent } from '../server/sync/sync-agent.ts';
import { TooLargeMessages } from '../server/sync/too-large-messages.ts';
import { boxThreadsReader, boxThreadWriter } from '../server/threads/box-threads.ts';
import { ThreadLedgerStore } from '../server/threads/thread-ledger-store.ts';
import { ThreadPatchQueue } from '../server/threads/thread-patch-queue.ts';
import { ThreadSidebar } from '../server/threads/thread-sidebar.ts';
import type { AccountGate } from './account-gate.ts';
import type { AccountNotices } from './account-notices.ts';

interface ChatMirrorDeps {
  readonly gate: AccountGate;
  readonly engine: OpencodeSupervisor;
  readonly paths: AccountPaths;
  readonly chatsRoot: string;
  readonly device: CheckpointDevice;
  readonly clientVersion: string;
  readonly knownChats: KnownChats;
  /** The chat was deleted from another device. */
  forgetChat(sessionID: string): void;
  readonly notices: AccountNotices;
  readonly logger: Logger;
}

/** Keeps the server's copies of the account's chats like the engine's, and the engine's chats like the person's list. */
export interface ChatMirror {
  readonly sync: SyncAgent;
  readonly sidebar: ThreadSidebar;
  readonly forks: ForkStore;
  readonly engineDeletions: PendingDeletionsStore;
  /** Chats deleted from other devices: the engine still holds them, and nobody is shown them again. */
  readonly deletedElsewhere: PendingDeletionsStore;
  /** Sends what waits: the server may answer again. */
  drainEdits(): void;
  /** Writes what isn't on the disk yet, at once; edits wait for the next start from here on. */
  saveNow(): void;
  /**
   * Whoever owns the mirror has to call each of these when the account is over.
   */
  readonly unsubscribe: readonly Dispose[];
}

export function createChatMirror(deps: ChatMirrorDeps): ChatMirror {
  const { gate, engine, paths, chatsRoot, device, clientVersion, knownChats, notices, logger } = deps;
  const forks = new ForkStore(paths.forks, logger);
  const pendingDeletions = new PendingDeletionsStore(paths.pendingDeletions, logger);
  const engineDeletions = new PendingDeletionsStore(paths.engineDeletions, logger);
  const tooLarge = new TooLargeMessages(paths.tooLargeMessages, logger);
  const ledger = new ThreadLedgerStore(paths.threadLedger, logger);
  const deletedElsewhere = new PendingDeletionsStore(paths.deletedElsewhere, logger);
  // The ledger is told of the remembered deletions before anything below uses it, so that a chat
  // deleted elsewhere isn't taken for a present one after a restart.
  for (const threadId of deletedElsewhere.list()) ledger.noteDeleted(threadId);

  const engineThreads = createEngineThreads({
    engine,
    chatsRoot,
    knownChats,
    // The queue is declared further down, as it needs these threads and the sync agent itself. The
    // arrow function puts off the lookup: calling it before the queue exists would throw.
    onUnsyncable: (threadId) => edits.abandon(threadId),
    logger,
  });
  const sync = new SyncAgent({
    device,
    chatsRoot,
    poster: boxCheckpointPoster({ ...gate, clientVersion }),
    mirror: boxMirrorReader(gate),
    reader: engineThreads,
    listThreads: engineThreads.list,
    // Looked up at each call, so a fork that is recorded later is found too.
    forkLink: (sessionID) => forks.get(sessionID),
    pendingDeletions,
    engineDeletions,
    tooLarge,
    presence: ledger,
    isTemporary: knownChats.isTemporary,
    coversRecord: knownChats.coversTemporary,
    onUnauthorized: notices.unauthorized,
    logger,
  });
  const edits = new ThreadPatchQueue({
    ledger,
    presence: ledger,
    // Edits wait their turn in the same lane as the thread's checkpoints, so an edit and a
    // checkpoint of one thread don't overtake each other, while other threads go on.
    lane: (threadId, task) => sync.inThreadLane(threadId, task),
    sender: boxThreadWriter(gate),
    isTemporary: knownChats.isTemporary,
    localThreads: engineThreads.ids,
    onApplied: (threadId) => notices.threadSynced(threadId, 'patch'),
    onRefused: notices.threadRefused,
    logger,
  });

  // The last entry is no subscription: it disposes of the sync agent, so that one pass over the
  // list ends all of it.
  const unsubscribe = [
    engine.onEvent((event) => sync.handleEvent(event)),
    sync.onThreadSynced((threadId) => {
      // An edit can wait for its thread to be on the server. The checkpoint has put it there, so
      // the edits are let go before the window is told.
      edits.release(threadId);
      notices.threadSynced(threadId, 'checkpoint');
    }),
    sync.onPresenceLearned(() => {
      // Once it is known which threads the server has, edits that were held back for lack of that
      // knowledge may go.
      notices.presenceLearned();
      edits.drain();
    }),
    sync.onThreadUnsyncable((threadId) => edits.abandon(threadId)),
    sync.onThreadDeletedElsewhere((threadId) => {
      // Remembered first, so the chat stays hidden even though the engine still has it. Then its
      // waiting edits are dropped, as there is nothing left to apply them to, and last the rest of
      // the account forgets it.
      deletedElsewhere.remember(threadId);
      edits.forgetDeleted(threadId);
      deps.forgetChat(threadId);
    }),
    engine.onStateChange(({ status }) => {
      // Other states are passed over: reconciling reads the engine's chats, which takes an engine
      // that is ready.
      if (status === 'ready') void sync.reconcile();
    }),
    engine.onGap(() => void sync.reconcile()),
    // Turns may have ended unheard in between.
    engine.onResumed(() => void sync.reconcile()),
    gate.onServerBack(() => {
      // The sync agent hears of the server's return before the edits are tried, since they run
      // through its lanes.
      sync.noteServerBack();
      edits.drain();
    }),
    () => sync.dispose(),
  ];
  // Edits left from an earlier run are tried right away, now that the listeners for their results
  // are in place.
  edits.drain();

  return {
    sync,
    sidebar: new ThreadSidebar({
      reader: boxThreadsReader(gate, logger),
      writer: boxThreadWriter(gate),
      queue: edits,
      presence: ledger,
      pendingDeletions: { list: () => [...engineDeletions.list(), ...pendingDeletions.list()] },
      logger,
    }),
    forks,
    engineDeletions,
    deletedElsewhere,
    drainEdits: () => edits.drain(),
    saveNow() {
      // The queue is stopped before the ledger that it works on is written.
      edits.dispose();
      for (const store of [ledger, pendingDeletions, engineDeletions, deletedElsewhere, forks, tooLarge]) store.flush();
    },
    unsubscribe,
  };
}

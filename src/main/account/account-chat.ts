/*
 * Assembles the chat side of an account: the chat controller, a guard over compactions, speech and
 * document services, and the subscriptions to the engine that keep them in step. A map of running
 * turns ties these together: a turn enters it when it starts and leaves it when the engine reports
 * it idle or stops being ready. When events resume after a gap, each turn still in the map is
 * checked against the engine. The caller owns the returned unsubscribe functions and must call
 * them when the account ends.
 */
import { turnStatusOf } from '../../shared/engine-event.ts';
import type { SessionRef } from '../../shared/engine-session.ts';
import type { BrowserReads } from '../browser/browser-reads.ts';
import { createChatController } from '../chat/chat-controller.ts';
import { createCompactionGuard } from '../chat/compaction/compaction-guard.ts';
import type { KnownChats } from '../chat/sessions/known-chats.ts';
import { createSpeechToText } from '../chat/speech-to-text.ts';
import type { TableChoicesStore } from '../chat/tables/table-choices-store.ts';
import type { CutOffAnswers } from '../chat/turns/cut-off-answers.ts';
import type { EarlierVariants } from '../chat/turns/earlier-variants.ts';
import type { GrantedFolders } from '../engine/permissions/granted-folders.ts';
import type { OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import type { EngineDirectories } from '../engine/workspace/engine-directories.ts';
import type { Logger } from '../log/logger.ts';
import { createConvertibleDocuments } from '../office/attached-documents/convertible-documents.ts';
import { createDocumentReader } from '../office/attached-documents/document-reader.ts';
import { threadFiles } from '../server/library/box-files.ts';
import { boxThreadsReader } from '../server/threads/box-threads.ts';
import { createFailureReporterSwitch } from '../telemetry/failure-reporter-switch.ts';
import type { AccountGate } from './account-gate.ts';
import type { AccountNotices } from './account-notices.ts';
import type { ChatMirror } from './chat-mirror.ts';

interface AccountChatDeps {
  readonly gate: AccountGate;
  readonly engine: OpencodeSupervisor;
  readonly directories: EngineDirectories;
  readonly knownChats: KnownChats;
  readonly grantedFolders: GrantedFolders;
  readonly mirror: ChatMirror;
  readonly tableChoices: TableChoicesStore;
  readonly canEditPresentations: () => boolean;
  readonly earlierVariants: EarlierVariants;
  readonly cutOffAnswers: CutOffAnswers;
  readonly browserReads: BrowserReads;
  /** The chat is deleted. */
  forgetChat(sessionID: string): void;
  /** Its last messages are gone. */
  onReverted(sessionID: string): void;
  onTurnFolder(directory: string): void;
  beforeTurn(): Promise<void>;
  readonly notices: AccountNotices;
  readonly logger: Logger;
}

/**
 * Derived from the factory, so that a service added to the returned chat appears in the type by
 * itself.
 */
export type AccountChat = ReturnType<typeof createAccountChat>['chat'];

/** The account's chats, what people bring into them, and what is done for them when the engine comes up. */
export function createAccountChat(deps: AccountChatDeps) {
  const { gate, engine, directories, mirror, notices, logger } = deps;
  // The guard and the controller need each other. These callbacks name `chat` before it is
  // assigned, which works only as long as the guard does not call them while it is being created.
  const guard = createCompactionGuard({
    abort: (session) => chat.abort(session),
    settle: (task) => chat.settleCompactionTask(task),
    logger,
  });
  const files = threadFiles(gate);
  /** By chat, its latest turn. */
  const atWork = new Map<string, SessionRef>();
  // `delete` returns true only for a chat that was in the map, so an idle event followed by a stop
  // of the engine gives one notice, not two.
  const endTurn = (sessionID: string) => {
    if (atWork.delete(sessionID)) notices.turnEnded(sessionID);
  };
  // Asks the engine about a turn whose end may have been missed. The answer takes time, and a new
  // turn may start in the same chat meanwhile; comparing the SessionRef object itself, not its ID,
  // keeps the old answer from ending the new turn.
  const endMissedTurn = async (turn: SessionRef) => {
    const status = await chat.sessionStatus(turn);
    const isOver = status.ok && status.value === 'idle' && atWork.get(turn.sessionID) === turn;
    // It stays at work: one that the engine is only about to begin rests, too, and its end is yet to be told.
    if (!isOver) return;
    notices.turnEnded(turn.sessionID);
    guard.foundAtRest(turn.sessionID);
  };
  const chat = createChatController({
    engine,
    engineRoot: directories.root,
    chatsRoot: directories.chats,
    knownChats: deps.knownChats,
    earlierVariants: deps.earlierVariants,
    cutOffAnswers: deps.cutOffAnswers,
    grantedFolders: deps.grantedFolders,
    hasSessionToken: () => gate.getToken() !== null,
    readCatalog: () => gate.request('models'),
    readFromBox: gate.get,
    ...files,
    // Has to stand after the spread of `files`, whose function of the same name it replaces. The
    // notice goes out only once the link is made; if linking fails, the error reaches the caller
    // and nothing is told.
    async linkFileToThread(fileId, threadId) {
      await files.linkFileToThread(fileId, threadId);
      notices.filesLinked(threadId);
    },
    choices: deps.tableChoices,
    boxThreads: boxThreadsReader(gate, logger),
    recordFork: (sessionID, forkedFromThreadId, forkedFromMessageId) =>
      mirror.forks.record(sessionID, { forkedFromThreadId, forkedFromMessageId }),
    engineDeletions: mirror.engineDeletions,
    browserReads: deps.browserReads,
    deletedElsewhere: mirror.deletedElsewhere,
    // What is kept locally goes first and at once; the deletion at the server runs on without
    // being awaited.
    deleteThread(sessionID) {
      deps.forgetChat(sessionID);
      void mirror.sync.deleteThread(sessionID);
    },
    onTemporaryDiscarded: deps.forgetChat,
    onCompactionChanged: notices.contextBreakdownChanged,
    onReverted: deps.onReverted,
    onTurnFolder: deps.onTurnFolder,
    beforeTurn: deps.beforeTurn,
    onTurnStart(turn) {
      const { sessionID } = turn;
      // A later turn of the same chat replaces the earlier one here, which is what the identity
      // check in endMissedTurn relies on.
      atWork.set(sessionID, turn);
      notices.turnStarted(sessionID);
      guard.turnStarted(sessionID);
    },
    onBoxSeen: notices.boxSeen,
    canEditPresentations: deps.canEditPresentations,
    failureReporterAllowed: createFailureReporterSwitch({ read: () => gate.request('clientConfig'), logger }).allowed,
    logger,
  });

  // Stays true across restarts of the engine, so that the sweep and the unfinished forks are dealt
  // with only at the first start in this account's life.
  let wasReady = false;
  const onReady = () => {
    void chat.finishDeletions();
    void chat.releaseAbandonedLinks();
    const discarded = chat.discardLeftOver();
    // Strictly one after another: leftovers are discarded, then orphan sandboxes swept, then forks
    // finished. At a later start only the discarding runs.
    if (!wasReady) void discarded.then(chat.sweepOrphanSandboxes).then(chat.finishForks);
    wasReady = true;
  };
  const documents = createDocumentReader(gate);
  // The order of the spreads matters: a service added below replaces a controller method of the
  // same name.
  return {
    chat: {
      ...chat,
      ...createSpeechToText({ ...gate, logger }),
      convertibleDocuments: createConvertibleDocuments({ ...gate, logger }),
      readDocument: documents.read,
      convertDocument: documents.convert,
      readStoredDocument: documents.readStored,
      storeDocument: documents.store,
      filePreparation: documents.preparation,
      cancelDocument: documents.cancel,
    },
    unsubscribe: [
      engine.onStateChange(({ status }) => {
        // Every status but ready counts as the end of all running turns. endTurn deletes from the
        // map during the loop, which a Map's iterator allows.
        if (status === 'ready') onReady();
        // Whatever it was at, it will not tell of the end.
        else for (const sessionID of atWork.keys()) endTurn(sessionID);
      }),
      engine.onResumed(() => {
        // Turns are checked side by side, and each stays in the map, so an idle event that comes
        // later still finds it.
        for (const turn of atWork.values()) void endMissedTurn(turn);
      }),
      engine.onEvent(guard.handle),
      engine.onEvent((event) => {
        // Events that belong to no chat carry null and are passed over; so is an idle chat with no
        // turn on record, by endTurn.
        if (event.sessionID !== null && turnStatusOf(event) === 'idle') endTurn(event.sessionID);
      }),
    ],
  };
}

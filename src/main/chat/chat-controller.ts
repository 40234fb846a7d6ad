/*
 * Wires the operations on one account's chats together and returns them as a single object. Both a
 * prompt from the window and a turn started without it end in the same `sendPrompt`, and `turns`
 * is the one record of what is under way that prompting, tables, compaction and deletion share.
 * Message loading is wrapped once, and compaction, forks and history pieces read through that
 * wrapped function. The constants stand in order of dependence: a part is built after those whose
 * values it takes. Only callbacks may refer to something further down, and they must not run while
 * the controller is being built.
 */
import type { BoxReply } from '../../shared/box-reply.ts';
import type { CatalogModel } from '../../shared/catalog-model.ts';
import type { ChatResult } from '../../shared/chat-result.ts';
import type { PublicEngineState } from '../../shared/engine-state.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { PromptRequest } from '../../shared/prompt-request.ts';
import { success } from '../../shared/result.ts';
import { isSandbox } from '../data-folder/real-place.ts';
import { readCatalogModels } from '../engine/configuration/catalog.ts';
import type { GrantedFolders } from '../engine/permissions/granted-folders.ts';
import type { ProvisionedSkill } from '../engine/skills/skill-folders.ts';
import type { OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import type { Logger } from '../log/logger.ts';
import { type NewAttachment, saveAttachment } from '../office/attached-documents/save-attachment.ts';
import { realClock } from '../time/clock.ts';
import { type Compaction, createCompaction } from './compaction/chat-compaction.ts';
import { createEngineRequests, createMessageLoader, type LoadMessages } from './engine-requests.ts';
import { createFolderConsent, type FolderConsent } from './folders/folder-consent.ts';
import { sweepOrphanSandboxes } from './folders/sweep-orphan-sandboxes.ts';
import { createWorkingFolders, type WorkingFolders } from './folders/working-folders.ts';
import { createHistoryPieces, type LoadHistoryPiece } from './history-pieces.ts';
import { type ChatDeletion, type ChatDeletionDeps, createChatDeletion } from './sessions/chat-deletion.ts';
import { type CreateSession, createSessionCreation } from './sessions/create-session.ts';
import { createTemporaryDiscard, type TemporaryDiscard } from './sessions/discard-temporary.ts';
import { createForks, type Forks, type ForksDeps } from './sessions/forks.ts';
import type { KnownChats } from './sessions/known-chats.ts';
import { createSessionList, type SessionList, type SessionListDeps } from './sessions/session-list.ts';
import { setWrittenTitle } from './sessions/session-titles.ts';
import { createMessageTables, type MessageTables, type MessageTablesDeps } from './tables/message-tables.ts';
import { postChatNote } from './turns/chat-note.ts';
import type { CutOffAnswers } from './turns/cut-off-answers.ts';
import type { EarlierVariants } from './turns/earlier-variants.ts';
import { createHeadlessTurns, type StartTurn } from './turns/headless-turns.ts';
import { createPrompting, type PromptingDeps, promptFromWindow } from './turns/prompting.ts';
import { createQuestionReplacement } from './turns/question-replacement.ts';
import { createTurnsUnderWay, type TurnsUnderWay } from './turns/turns-under-way.ts';
import { createWaitingForPerson, type WaitingForPerson } from './turns/waiting-for-person.ts';

/**
 * Picked from the parts' own dependency types, so a signature that changes there must be met by
 * whoever builds the controller. `engineDeletions` comes from both the forks and the deletion, so
 * the object given has to satisfy both.
 */
type PassedOn = Pick<
  PromptingDeps,
  'onTurnFolder' | 'beforeTurn' | 'onTurnStart' | 'onBoxSeen' | 'failureReporterAllowed' | 'canEditPresentations'
> &
  Pick<ForksDeps, 'boxThreads' | 'recordFork' | 'engineDeletions' | 'browserReads'> &
  Pick<MessageTablesDeps, 'readFromBox' | 'linkFileToThread' | 'unlinkFileFromThread' | 'listThreadFiles' | 'choices'> &
  Pick<ChatDeletionDeps, 'engineDeletions' | 'deleteThread'> &
  Pick<SessionListDeps, 'deletedElsewhere'>;

/**
 * Several functions are handed on without this object, `onCompactionChanged` and `hasSessionToken`
 * among them, so an implementation must not rely on `this`.
 */
export interface ChatControllerDeps extends PassedOn {
  readonly engine: OpencodeSupervisor;
  /** The engine's own folder, and within it the one with the chats' folders. */
  readonly engineRoot: string;
  readonly chatsRoot: string;
  /** Learns every working folder that the person gives to a chat. */
  readonly grantedFolders: GrantedFolders;
  /**
   * One object for listing, creating, folders, tables, prompting, forks and deletion. Giving one
   * of them a separate copy would let the parts disagree about which chats are known.
   */
  readonly knownChats: KnownChats;
  readonly earlierVariants: EarlierVariants;
  /**
   * Used in two places: the question replacement gets it, and its `explained` wraps the message
   * loader.
   */
  readonly cutOffAnswers: Pick<CutOffAnswers, 'explained'>;
  hasSessionToken(): boolean;
  readCatalog(): Promise<BoxReply>;
  /** A compaction has begun or ended. */
  onCompactionChanged(sessionID: string): void;
  /**
   * Called when a question of the chat has been replaced, before an earlier compaction failure is
   * cleared.
   */
  onReverted(sessionID: string): void;
  /** A temporary chat is gone; only this run of the program knew of it. */
  onTemporaryDiscarded(sessionID: string): void;
  readonly logger: Logger;
}

/** All that the application does with the chats of one account. Its operations never fail: they refuse with a reason. */
export interface ChatController
  extends WaitingForPerson,
    ChatDeletion,
    TemporaryDiscard,
    Pick<
      TurnsUnderWay,
      'wordsTakenUp' | 'sessionStatus' | 'reportActiveTurns' | 'abort' | 'abortUntilIdle' | 'stopOutgoing'
    >,
    Forks,
    Compaction,
    Pick<SessionList, 'listSessions'>,
    Pick<FolderConsent, 'allowFolderRules' | 'forgetFolderConsent'>,
    Pick<WorkingFolders, 'setWorkingDirectory' | 'folderOf'>,
    Pick<MessageTables, 'tablesWaitStatus' | 'workWithParts' | 'releaseAbandonedLinks'> {
  /**
   * Gives the state at the moment of the call and starts nothing, unlike `ensureEngine`.
   */
  engineState(): PublicEngineState;
  /** Starts the engine unless it runs, also one that has given up, and tells what came of it. */
  ensureEngine(): Promise<PublicEngineState>;
  models(): Promise<ChatResult<readonly CatalogModel[]>>;
  /** What the person can pick in a message. */
  skills(): Promise<ChatResult<readonly ProvisionedSkill[]>>;
  readonly createSession: CreateSession;
  readonly loadMessages: LoadMessages;
  readonly loadHistoryPiece: LoadHistoryPiece;
  /** A blank title changes nothing. */
  setTitle(chat: Parameters<typeof setWrittenTitle>[1]): Promise<ChatResult<null>>;
  prompt(request: PromptRequest): Promise<ChatResult<null>>;
  /**
   * For turns that begin without the window; those from the window go through `prompt`.
   */
  readonly startTurn: StartTurn;
  /** Puts a text into the chat that nobody answers. Tells whether the engine took it. */
  postNote(note: Parameters<typeof postChatNote>[1]): Promise<boolean>;
  saveAttachment(attachment: NewAttachment): Promise<ChatResult<{ readonly path: string }>>;
  /** Removes folders that no chat owns any more. */
  sweepOrphanSandboxes(): Promise<void>;
}

export function createChatController(deps: ChatControllerDeps): ChatController {
  const { engine, engineRoot, chatsRoot, knownChats, grantedFolders, engineDeletions, logger } = deps;
  // The plain engine requests get no name here, so the parts below can only use the `requests`
  // that come back from this call. `replaceQuestion` goes to prompting alone.
  const { requests, replaceQuestion } = createQuestionReplacement({
    engine,
    requests: createEngineRequests({ engine, chatsRoot, logger }),
    knownChats,
    earlierVariants: deps.earlierVariants,
    cutOffAnswers: deps.cutOffAnswers,
    // `compaction` is a constant declared further down. That works because this runs only after a
    // question was replaced; a call during construction would throw a ReferenceError. Clearing the
    // failure here keeps a chat from still reporting a failed compaction for a conversation that
    // has since changed.
    onReplaced(sessionID) {
      deps.onReverted(sessionID);
      compaction.clearCompactionFailure(sessionID);
    },
    logger,
  });
  // Asks the supervisor on each call. Keep passing the function and not its result, since the
  // engine can stop or come up between two operations.
  const isEngineReady = () => engine.currentState().status === 'ready';
  // Copies two fields, so whatever else the supervisor's state holds doesn't leave through the
  // controller.
  const engineState = () => {
    const { status, reason } = engine.currentState();
    return { status, reason };
  };

  // Must stay the only instance: a turn begun through one part has to be visible to the others
  // that stop turns or wait for them.
  const turns = createTurnsUnderWay({ engine, requests });
  // Only `listSessions` is offered outside. `knowChat` goes to the working folders, which is why
  // the list is built before them.
  const { listSessions, knowChat } = createSessionList({
    requests,
    knownChats,
    chatsRoot,
    grantedFolders,
    engineDeletions,
    deletedElsewhere: deps.deletedElsewhere,
    browserReads: deps.browserReads,
  });
  // The wrapped loader is the one that the window, compaction, forks and history pieces use, so
  // they read the same messages.
  const loadMessages = deps.cutOffAnswers.explained(createMessageLoader(requests));
  // The barrier is taken out before the rest is gathered, so spreading `folderConsent` below
  // doesn't expose it. It goes to prompting and forks, the two parts here that take it.
  const { folderBarrierFor: folderBarrier, ...folderConsent } = createFolderConsent({ engine, chatsRoot, logger });
  const folders = createWorkingFolders({ requests, knownChats, chatsRoot, engineRoot, grantedFolders, knowChat });
  const createSession = createSessionCreation({ requests, knownChats, chatsRoot, folders, logger });
  // Built before deletion, prompting and forks, as all three reach into it: deletion to forget a
  // thread, prompting for a message's tables, forks to share files.
  const tables = createMessageTables({
    turns,
    knownChats,
    readFromBox: deps.readFromBox,
    linkFileToThread: deps.linkFileToThread,
    unlinkFileFromThread: deps.unlinkFileFromThread,
    listThreadFiles: deps.listThreadFiles,
    choices: deps.choices,
    clock: realClock,
    logger,
  });
  const compaction = createCompaction({
    requests,
    turns,
    loadMessages,
    onChanged: deps.onCompactionChanged,
    logger,
  });

  // Shared by deletion and by the discarding of temporary chats, so both ways end alike. The chat
  // is forgotten first, so whoever is told afterwards no longer finds it among the known ones.
  const noteDiscarded = (sessionID: string) => {
    knownChats.forget(sessionID);
    deps.onTemporaryDiscarded(sessionID);
  };
  const deletion = createChatDeletion({
    requests,
    knownChats,
    turns,
    chatsRoot,
    isEngineReady,
    engineDeletions,
    // Wrapped so that the tables drop what they hold for the thread as well. They do so only once
    // `deleteThread` has returned without throwing.
    deleteThread(sessionID) {
      deps.deleteThread(sessionID);
      tables.forgetThread(sessionID);
    },
    noteDiscarded,
    logger,
  });
  // The single way to send a prompt. The window and the headless turns both use it, so the folder
  // barrier, the tables and the turn callbacks apply to both alike.
  const sendPrompt = createPrompting({
    engine,
    isEngineReady,
    requests,
    replaceQuestion,
    turns,
    knownChats,
    tables,
    folderBarrier,
    onTurnFolder: deps.onTurnFolder,
    beforeTurn: deps.beforeTurn,
    onTurnStart: deps.onTurnStart,
    onBoxSeen: deps.onBoxSeen,
    failureReporterAllowed: deps.failureReporterAllowed,
    canEditPresentations: deps.canEditPresentations,
    logger,
  });
  // A fork draws on parts made above: `createSession` for the new chat, `grantFolder` for its
  // folder and `shareFiles` for its files.
  const forks = createForks({
    requests,
    knownChats,
    chatsRoot,
    folderBarrier,
    grantFolder: folders.grantFolder,
    loadMessages,
    createSession,
    boxThreads: deps.boxThreads,
    shareFiles: tables.shareFiles,
    recordFork: deps.recordFork,
    engineDeletions,
    browserReads: deps.browserReads,
    logger,
  });
  // Takes a check for the session token and one for the engine as functions, because a headless
  // turn may start long after the controller was built.
  const startTurn = createHeadlessTurns({
    turns,
    chatsRoot,
    hasSessionToken: deps.hasSessionToken,
    isEngineReady,
    listSessions,
    sendPrompt,
  });

  // In this literal a later key replaces an earlier one of the same name, so a function added to a
  // spread part can be hidden by an entry below it. A spread also hands over everything the part
  // returns, whatever the interface names; from `turns`, `tables` and `folders` the functions are
  // therefore listed singly.
  return {
    ...createWaitingForPerson(requests, listSessions),
    ...createTemporaryDiscard({
      requests,
      knownChats,
      abort: turns.abort,
      deleteSession: deletion.deleteSession,
      noteDiscarded,
      logger,
    }),
    ...forks,
    ...deletion,
    ...compaction,
    engineState,
    // Resolves with a state even when the start fails, so callers must look at `status` and not
    // wait for a rejection.
    async ensureEngine() {
      // One that has given up comes back only when the person asks, which they do here.
      const gaveUp = engine.currentState().status === 'fatal';
      // With the status 'fatal' this calls `restart`, with any other `ensureRunning`. A rejection
      // of either becomes a warning in the log.
      await (gaveUp ? engine.restart() : engine.ensureRunning()).catch((error: unknown) => {
        logger.warn(`Engine could not be brought up for chat: ${messageOf(error)}`);
      });
      // Read again after the wait, as the status from before the start would be out of date.
      return engineState();
    },
    models: () => readCatalogModels(deps.readCatalog),
    skills: async () => success(engine.provisionedSkills()),
    listSessions,
    createSession,
    loadMessages,
    loadHistoryPiece: createHistoryPieces(loadMessages),
    setTitle: (chat) => setWrittenTitle(requests, chat),
    ...folderConsent,
    setWorkingDirectory: folders.setWorkingDirectory,
    folderOf: folders.folderOf,

    // Gets `turns` besides `sendPrompt`, because a prompt from the window is also entered among
    // the turns under way.
    prompt: (request) => promptFromWindow(turns, sendPrompt, request),
    startTurn,
    postNote: (note) => postChatNote(requests, note),
    // The answer of `isSandbox` has to be awaited before it is passed on: a promise counts as true
    // whatever it settles to.
    saveAttachment: async (attachment) => saveAttachment(attachment, await isSandbox(chatsRoot, attachment.directory)),
    wordsTakenUp: turns.wordsTakenUp,
    sessionStatus: turns.sessionStatus,
    reportActiveTurns: turns.reportActiveTurns,
    abort: turns.abort,
    abortUntilIdle: turns.abortUntilIdle,
    stopOutgoing: turns.stopOutgoing,
    tablesWaitStatus: tables.tablesWaitStatus,
    workWithParts: tables.workWithParts,
    releaseAbandonedLinks: tables.releaseAbandonedLinks,
    sweepOrphanSandboxes: () => sweepOrphanSandboxes({ requests, knownChats, chatsRoot, logger }),
  };
}

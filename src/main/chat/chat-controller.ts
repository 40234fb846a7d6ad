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
import { createChatState } from './chat-state.ts';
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
import { createSessionList, type SessionList, type SessionListDeps } from './sessions/session-list.ts';
import { setWrittenTitle } from './sessions/session-titles.ts';
import type { TemporaryChats } from './sessions/temporary-chats.ts';
import { createMessageTables, type MessageTables, type MessageTablesDeps } from './tables/message-tables.ts';
import { postChatNote } from './turns/chat-note.ts';
import { createHeadlessTurns, type StartTurn } from './turns/headless-turns.ts';
import { createPrompting, type PromptingDeps, promptFromWindow } from './turns/prompting.ts';
import { createQuestionReplacement } from './turns/question-replacement.ts';
import { createTurnControl, type TurnControl } from './turns/turn-control.ts';
import { createWaitingForPerson, type WaitingForPerson } from './turns/waiting-for-person.ts';

type PassedOn = Pick<
  PromptingDeps,
  'onTurnFolder' | 'onTurnStart' | 'onBoxSeen' | 'failureReporterAllowed' | 'canEditPresentations'
> &
  Pick<ForksDeps, 'boxThreads' | 'recordFork' | 'engineDeletions'> &
  Pick<MessageTablesDeps, 'readFromBox' | 'linkFileToThread' | 'unlinkFileFromThread' | 'listThreadFiles' | 'choices'> &
  Pick<ChatDeletionDeps, 'engineDeletions' | 'deleteThread'> &
  Pick<SessionListDeps, 'deletedElsewhere'>;

export interface ChatControllerDeps extends PassedOn {
  readonly engine: OpencodeSupervisor;
  /** The engine's own folder, and within it the one with the chats' folders. */
  readonly engineRoot: string;
  readonly chatsRoot: string;
  /** Learns every working folder that the person gives to a chat. */
  readonly grantedFolders: GrantedFolders;
  readonly temporary: TemporaryChats;
  hasSessionToken(): boolean;
  readCatalog(): Promise<BoxReply>;
  /** A compaction has begun or ended. */
  onCompactionChanged(sessionID: string): void;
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
    TurnControl,
    Forks,
    Compaction,
    Pick<SessionList, 'listSessions'>,
    Pick<FolderConsent, 'allowFolderRules' | 'forgetFolderConsent'>,
    Pick<WorkingFolders, 'setWorkingDirectory'>,
    Pick<MessageTables, 'tablesWaitStatus' | 'workWithParts' | 'releaseAbandonedLinks'> {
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
  readonly startTurn: StartTurn;
  /** Puts a text into the chat that nobody answers. Tells whether the engine took it. */
  postNote(note: Parameters<typeof postChatNote>[1]): Promise<boolean>;
  saveAttachment(attachment: NewAttachment): Promise<ChatResult<{ readonly path: string }>>;
  /** In which chats a turn runs, as the window sees it. */
  reportActiveTurns(sessionIDs: readonly string[]): void;
  /** Removes folders that no chat owns any more. */
  sweepOrphanSandboxes(): Promise<void>;
  /** The account goes away: no message that is still being prepared goes out. */
  stopOutgoing(): void;
}

export function createChatController(deps: ChatControllerDeps): ChatController {
  const { engine, chatsRoot, logger } = deps;
  const state = createChatState(deps.temporary);
  const { requests, replaceQuestion } = createQuestionReplacement({
    ...deps,
    requests: createEngineRequests(deps),
    onReplaced(sessionID) {
      deps.onReverted(sessionID);
      compaction.clearCompactionFailure(sessionID);
    },
  });
  const isEngineReady = () => engine.currentState().status === 'ready';
  const engineState = () => {
    const { status, reason } = engine.currentState();
    return { status, reason };
  };
  const parts = { ...deps, state, requests, isEngineReady };

  const { listSessions, knowChat } = createSessionList(parts);
  const loadMessages = createMessageLoader(requests);
  const control = createTurnControl(requests, state);
  const { folderBarrierFor, ...folderConsent } = createFolderConsent(deps);
  const folders = createWorkingFolders({ ...parts, knowChat });
  const createSession = createSessionCreation({ ...parts, folders });
  const tables = createMessageTables({ ...parts, clock: realClock });
  const compaction = createCompaction({ ...parts, loadMessages, onChanged: deps.onCompactionChanged });

  const noteDiscarded = (sessionID: string) => {
    state.temporary.forget(sessionID);
    state.createdHere.delete(sessionID);
    deps.onTemporaryDiscarded(sessionID);
  };
  const deletion = createChatDeletion({
    ...parts,
    abort: control.abort,
    noteDiscarded,
    deleteThread(sessionID) {
      deps.deleteThread(sessionID);
      tables.forgetThread(sessionID);
    },
  });
  const sendPrompt = createPrompting({ ...parts, replaceQuestion, tables, folderBarrier: folderBarrierFor });

  return {
    ...createWaitingForPerson(requests, listSessions),
    ...createTemporaryDiscard({ ...parts, ...control, ...deletion, noteDiscarded }),
    ...createForks({
      ...parts,
      ...folders,
      folderBarrier: folderBarrierFor,
      loadMessages,
      createSession,
      shareFiles: tables.shareFiles,
    }),
    ...control,
    ...deletion,
    ...compaction,
    engineState,
    async ensureEngine() {
      // One that has given up comes back only when the person asks, which they do here.
      const gaveUp = engine.currentState().status === 'fatal';
      await (gaveUp ? engine.restart() : engine.ensureRunning()).catch((error: unknown) => {
        logger.warn(`Engine could not be brought up for chat: ${messageOf(error)}`);
      });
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

    prompt: (request) => promptFromWindow(sendPrompt, request),
    startTurn: createHeadlessTurns({ ...parts, ...control, listSessions, sendPrompt }),
    postNote: (note) => postChatNote(requests, note),
    saveAttachment: async (attachment) => saveAttachment(attachment, await isSandbox(chatsRoot, attachment.directory)),
    reportActiveTurns(sessionIDs) {
      state.activeTurns = sessionIDs;
    },
    tablesWaitStatus: tables.tablesWaitStatus,
    workWithParts: tables.workWithParts,
    releaseAbandonedLinks: tables.releaseAbandonedLinks,
    sweepOrphanSandboxes: () => sweepOrphanSandboxes(parts),
    stopOutgoing() {
      state.closing = true;
      for (const { stop } of state.outgoing.values()) stop.abort();
    },
  };
}

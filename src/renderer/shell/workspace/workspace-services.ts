import { createContext, type RefObject, useContext } from 'react';
import { flushSync } from 'react-dom';
import type { LocalSession, SessionRef } from '../../../shared/engine-session.ts';
import { type AttachedFiles, createAttachedFiles } from '../../composer/attachments/attached-files.ts';
import type { ComposerSink } from '../../composer/composer-sink.ts';
import { type ConnectorList, createConnectorList } from '../../connectors/connector-list.ts';
import { createToolDecisionList, type ToolDecisionList } from '../../connectors/tool-decisions.ts';
import { closeCover } from '../../cover/cover-store.ts';
import { engineEventHub } from '../../engine/engine-event-hub.ts';
import { focusComposer } from '../../kit/focus-composer.ts';
import { toast } from '../../kit/toast-store.ts';
import type { LiveStore } from '../../live/live-store.ts';
import { createSkillList, type SkillList } from '../../skills/skill-list.ts';
import { outgoingSend } from '../../turn/following/outgoing-send.ts';
import { leaveNarrowSidebar } from '../layout/workspace-layout.tsx';
import type { ChatActionDeps } from './actions/chat-action-deps.ts';
import { type ChatActions, createChatActions } from './actions/chat-actions.ts';
import { draftSession } from './active-chat.ts';
import { type AgentRequests, createAgentRequests, type KnownSessions } from './agent-requests.ts';
import { createOpenChat, type OpenChat } from './open-chat.ts';
import { createQuestions, type Questions } from './questions.ts';
import { createDictations, type Dictations } from './session/dictations.ts';
import type { MessageOpener } from './session/open-message.ts';
import { chatAt, createUnsentTexts, type UnsentTexts } from './session/unsent-texts.ts';
import { chosenModel, createWorkspaceStart, type WorkspaceStart } from './workspace-start.ts';

interface WorkspaceDeps
  extends Pick<ChatActionDeps, 'isAtWork' | 'refreshSessions' | 'rememberFirstWords' | 'joinGroup' | 'presetOf'> {
  /** The chats of this device, the latest first. */
  readSessions(): Promise<readonly LocalSession[]>;
  /** As far as they were read. */
  readonly knownSessions: KnownSessions;
  readonly live: LiveStore;
}

/** All that a signed-in window works with, for as long as the person stays signed in. */
export interface WorkspaceServices extends Pick<ChatActionDeps, 'presetOf' | 'refreshSessions'> {
  readonly open: OpenChat;
  readonly actions: ChatActions;
  readonly start: WorkspaceStart;
  readonly skills: SkillList;
  readonly connectors: ConnectorList;
  readonly toolDecisions: ToolDecisionList;
  readonly files: AttachedFiles;
  readonly questions: Questions;
  readonly unsent: UnsentTexts;
  /** Gives the engine session of the open chat; a draft becomes one once, whoever asks first. Null while no chat is there. */
  readonly threadSource: RefObject<(() => Promise<SessionRef>) | null>;
  /** Where others put what the next message should point at. */
  readonly composerSink: ComposerSink;
  /** For whoever names a message of the open chat. */
  readonly messageOpener: MessageOpener;
  readonly dictations: Dictations;
  readonly requests: AgentRequests;
  /** The open chat was deleted on another device. What was being written or said there goes on in a new one. */
  leaveDeletedChat(): void;
  /** What waits to be sent in any other chat goes with it, until the returned function is called. */
  followDeletions(): () => void;
}

export function createWorkspaceServices({
  readSessions,
  knownSessions,
  live,
  ...deps
}: WorkspaceDeps): WorkspaceServices {
  const open = createOpenChat();
  const questions = createQuestions();
  const skills = createSkillList();
  const connectors = createConnectorList();
  const toolDecisions = createToolDecisionList();
  const files = createAttachedFiles();
  const unsent = createUnsentTexts();
  const modelOfNextMessage = () => chosenModel(open.state.modelId, start.state);
  const tellFailure = (title: string, description: string) => toast({ variant: 'destructive', title, description });
  const actions = createChatActions({
    ...deps,
    open,
    chosenModel: modelOfNextMessage,
    async hasEdits(sessionID) {
      // A view that is built before shows none of what earlier pages have left.
      await unsent.load().catch(() => {});
      return unsent.editsOf(chatAt(sessionID)).size > 0;
    },
    async ownSession(id) {
      await start.engineTried();
      const sessions = await readSessions().catch(() => []);
      return sessions.find((session) => session.id === id);
    },
    addToNewChat: (text) => unsent.add(draftSession(), text),
    ask: questions.ask,
    focusComposer,
    liftCover() {
      // At once: what lies under a screen can't take the focus.
      flushSync(closeCover);
      leaveNarrowSidebar();
    },
    tellFailure,
  });
  const requests = createAgentRequests({
    ...{ open, live, connectors, toolDecisions, tellFailure, readSessions },
    sessions: knownSessions,
    addText: unsent.add,
  });
  const dictations = createDictations({
    bringBack: unsent.bringBack,
    async goTo(place) {
      if (place === '') return actions.newChatHere();
      const session = (await readSessions()).find(({ id }) => id === place);
      if (session) actions.openTarget({ kind: 'local', session });
    },
  });
  const start = createWorkspaceStart({
    open,
    actions,
    readSessions,
    wasMadeInVain(chat) {
      const isEmpty = chat.initial.length === 0 && !chat.unread && !chat.unfinished;
      return isEmpty && unsent.textOf(chat) === '' && unsent.textOf(draftSession()) !== '';
    },
    onReady() {
      // What can't be read anew stays as it was.
      const refreshed = [
        ...[skills.refresh, connectors.reread, toolDecisions.reread, files.refresh],
        ...[unsent.load, dictations.refresh, dictations.load],
      ];
      for (const refresh of refreshed) refresh().catch(() => {});
    },
  });
  const threadSource: WorkspaceServices['threadSource'] = { current: null };
  const composerSink: ComposerSink = { current: null };
  const messageOpener: MessageOpener = { current: null };
  return {
    ...{ open, actions, start, skills, connectors, toolDecisions },
    ...{ files, questions, unsent, dictations, requests, threadSource, composerSink },
    messageOpener,
    presetOf: deps.presetOf,
    refreshSessions: deps.refreshSessions,
    leaveDeletedChat() {
      const { chat, opening } = open.state;
      // One that was only on its way had nobody writing in it.
      if (chat && opening === null) {
        dictations.moveToNewChat(chat);
        unsent.moveToNewChat();
      }
      actions.newChat();
    },
    followDeletions: () =>
      engineEventHub().subscribe(({ type, sessionID }) => {
        if (type !== 'session.deleted' || sessionID === null) return;
        unsent.chatDeleted(sessionID);
        void outgoingSend(sessionID)?.cancel();
      }),
  };
}

const WorkspaceContext = createContext<WorkspaceServices | null>(null);

export const WorkspaceProvider = WorkspaceContext.Provider;

export function useWorkspace(): WorkspaceServices {
  const services = useContext(WorkspaceContext);
  if (services === null) throw new Error('useWorkspace must be used inside the workspace');
  return services;
}

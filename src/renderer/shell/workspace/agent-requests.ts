import type { FolderConsentRequest } from '../../../shared/chat-result.ts';
import type { LocalSession } from '../../../shared/chat-session.ts';
import type { ConnectorList } from '../../connectors/connector-list.ts';
import { createKnowledgeRefresher } from '../../connectors/knowledge-refresher.ts';
import type { ToolDecisionList } from '../../connectors/tool-decisions.ts';
import type { LiveStore } from '../../live/live-store.ts';
import { readStoredMode } from '../../permissions/permission-mode.ts';
import { createPersonAnswers, type PersonAnswers } from '../../permissions/person-answers.ts';
import { createRequestFeed } from '../../permissions/request-feed.ts';
import type { RoutingChat } from '../../permissions/request-routing.ts';
import type { ChatActionDeps } from './actions/chat-action-deps.ts';
import { sessionIdOf } from './active-chat.ts';
import { createTaskConsent, folderConsentQuestion, type TaskConsent } from './folder-consent.ts';

/** What is known of the connectors holds for so long when a call is judged by it. */
const KNOWLEDGE_TTL_MS = 3000;
/** A server that doesn't answer must not keep the agent's request from the person. */
const KNOWLEDGE_PATIENCE_MS = 2000;

export interface KnownSessions {
  /** The chats of this device, unless they haven't been read yet. */
  current(): readonly LocalSession[] | undefined;
  subscribe(listener: () => void): () => void;
}

interface AgentRequestsDeps extends Pick<ChatActionDeps, 'open' | 'ask' | 'tellFailure'> {
  readonly live: LiveStore;
  readonly sessions: KnownSessions;
  readSessions(): Promise<unknown>;
  readonly connectors: ConnectorList;
  readonly toolDecisions: ToolDecisionList;
}

/** What the agent asks the person for, and how it gets their answers. */
export interface AgentRequests {
  readonly answers: PersonAnswers;
  /** Whether the agent may work in a folder whose own rules weaken ours. */
  askFolderConsent(consent: FolderConsentRequest): Promise<boolean>;
  readonly taskConsent: TaskConsent;
  /** Listens until the returned function is called. */
  follow(): () => void;
}

export function createAgentRequests(deps: AgentRequestsDeps): AgentRequests {
  const { open, ask, tellFailure, live, sessions, connectors, toolDecisions } = deps;

  function openChat(): RoutingChat | null {
    const { chat, mode } = open.state;
    const sessionID = sessionIdOf(chat);
    if (!chat || chat.readOnly || sessionID === null) return null;
    const { directory, resolvedWorkingDirectory: workingDirectory, temporary } = chat;
    return { sessionID, directory, workingDirectory, mode: temporary ? mode : readStoredMode(sessionID) };
  }

  function chatOf(rootID: string): RoutingChat | null {
    const shown = openChat();
    if (shown?.sessionID === rootID) return shown;
    const listed = sessions.current()?.find(({ id }) => id === rootID);
    if (!listed || listed.directory === null || listed.parentID !== null) return null;
    const { directory, resolvedWorkingDirectory: workingDirectory } = listed;
    return { sessionID: rootID, directory, workingDirectory, mode: readStoredMode(rootID) };
  }

  const knowledge = createKnowledgeRefresher({
    ttlMs: KNOWLEDGE_TTL_MS,
    patienceMs: KNOWLEDGE_PATIENCE_MS,
    run: () => Promise.all([connectors.reread(), toolDecisions.reread()]),
  });
  const feed = createRequestFeed({
    ...{ live, chatOf },
    learnChats: async () => sessions.current() ?? deps.readSessions().catch(() => {}),
    connectors: () => ({ connectors: connectors.state.views, decisions: toolDecisions.state.decisions }),
    learnConnectors: knowledge.ensureFresh,
  });

  const taskConsent = createTaskConsent({ open, live, tellFailure });

  return {
    askFolderConsent: (consent) => ask(folderConsentQuestion(consent)),
    taskConsent,
    answers: createPersonAnswers({ live, feed, chatOf, toolDecisions, tellFailure }),
    follow() {
      const ends = [
        feed.follow(),
        open.subscribe(feed.chatsChanged),
        sessions.subscribe(feed.chatsChanged),
        taskConsent.follow(),
      ];
      return () => {
        for (const end of ends) end();
      };
    },
  };
}

import type { LocalSession } from '../../../shared/engine-session.ts';
import type { ConnectorList } from '../../connectors/connector-list.ts';
import { createKnowledgeRefresher } from '../../connectors/knowledge-refresher.ts';
import type { ToolDecisionList } from '../../connectors/tool-decisions.ts';
import type { LiveStore } from '../../live/live-store.ts';
import { type AskedRequests, createAskedRequests } from '../../permissions/asked-requests.ts';
import { type ConnectorKnowledge, isMissingTool } from '../../permissions/connector-verdict.ts';
import { readStoredMode } from '../../permissions/permission-mode.ts';
import { createPersonAnswers, type PersonAnswers } from '../../permissions/person-answers.ts';
import { createRequestFeed } from '../../permissions/request-feed.ts';
import type { RoutingChat } from '../../permissions/request-routing.ts';
import type { ChatActionDeps } from './actions/chat-action-deps.ts';
import { sessionIdOf } from './active-chat.ts';
import { createFolderConsent, type FolderConsent } from './asked-folder-consent.ts';
import { chatAt, type UnsentTexts } from './session/unsent-texts.ts';

/** What is known of the connectors holds for so long when a call is judged by it. */
const KNOWLEDGE_TTL_MS = 3000;
/** A server that doesn't answer must not keep the agent's request from the person. */
const KNOWLEDGE_PATIENCE_MS = 2000;

export interface KnownSessions {
  /** The chats of this device, unless they haven't been read yet. */
  current(): readonly LocalSession[] | undefined;
  subscribe(listener: () => void): () => void;
}

interface AgentRequestsDeps extends Pick<ChatActionDeps, 'open' | 'tellFailure'> {
  readonly live: LiveStore;
  readonly sessions: KnownSessions;
  readSessions(): Promise<unknown>;
  readonly connectors: ConnectorList;
  readonly toolDecisions: ToolDecisionList;
  readonly addText: UnsentTexts['add'];
}

/** What the agent asks the person for, and how it gets their answers. */
export interface AgentRequests {
  readonly asked: AskedRequests;
  readonly answers: PersonAnswers;
  readonly folderConsent: FolderConsent;
  /** Listens until the returned function is called. */
  follow(): () => void;
}

export function createAgentRequests(deps: AgentRequestsDeps): AgentRequests {
  const { open, tellFailure, live, sessions, connectors, toolDecisions } = deps;

  function openChat(): RoutingChat | null {
    const { chat, mode } = open.state;
    const sessionID = sessionIdOf(chat);
    if (!chat || chat.readOnly || sessionID === null) return null;
    const { directory, resolvedWorkingDirectory: workingDirectory } = chat;
    return { sessionID, directory, workingDirectory, mode };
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
  function known(): ConnectorKnowledge {
    const { views } = connectors.state;
    // One is being called, so a list without any wasn't read yet: nobody knows whose tools the decisions are about.
    return { connectors: views, decisions: views.length > 0 ? toolDecisions.state.decisions : null };
  }
  async function learnConnectors(tool: string | undefined): Promise<ConnectorKnowledge> {
    await knowledge.ensureFresh();
    if (tool === undefined || !isMissingTool(tool, known())) return known();
    // It may have been given to the person a moment ago.
    const isRead = await knowledge.readAnew();
    return { ...known(), isCurrent: isRead && connectors.state.failure === null };
  }

  const asked = createAskedRequests(live);
  const { kinship } = live.state;
  const feed = createRequestFeed({
    ...{ asked, kinship, chatOf },
    learnChats: async () => sessions.current() ?? deps.readSessions().catch(() => {}),
    learnConnectors,
  });

  const folderConsent = createFolderConsent({ open, live, tellFailure });
  const answers = createPersonAnswers({
    ...{ asked, kinship, feed, chatOf, toolDecisions, tellFailure },
    giveBack(rootID, text) {
      const { chat } = open.state;
      if (chat && sessionIdOf(chat) === rootID) deps.addText(chat, text);
      // Of a temporary chat that was left nothing stays.
      else if (sessions.current()?.some(({ id }) => id === rootID)) deps.addText(chatAt(rootID), text);
    },
  });

  return {
    ...{ asked, folderConsent, answers },
    follow() {
      const ends = [
        feed.follow(),
        open.subscribe(feed.chatsChanged),
        sessions.subscribe(feed.chatsChanged),
        folderConsent.follow(),
        answers.follow(),
      ];
      return () => {
        for (const end of ends) end();
      };
    },
  };
}

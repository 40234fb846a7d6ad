import type { FolderConsentRequest } from '../../../shared/chat-result.ts';
import type { LocalSession } from '../../../shared/chat-session.ts';
import type { ConnectorList } from '../../connectors/connector-list.ts';
import { createKnowledgeRefresher } from '../../connectors/knowledge-refresher.ts';
import type { ToolDecisionList } from '../../connectors/tool-decisions.ts';
import { threadOf } from '../../live/live-state.ts';
import type { LiveStore } from '../../live/live-store.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { readStoredMode } from '../../permissions/permission-mode.ts';
import { createPersonAnswers, type PersonAnswers, REPLY_FAILED } from '../../permissions/person-answers.ts';
import { createRequestFeed } from '../../permissions/request-feed.ts';
import type { RoutingChat } from '../../permissions/request-routing.ts';
import type { ChatActionDeps } from './actions/chat-action-deps.ts';
import { sessionIdOf } from './active-chat.ts';

/** What is known of the connectors holds for so long when a call is judged by it. */
const KNOWLEDGE_TTL_MS = 3000;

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
    run: () => Promise.all([connectors.reread(), toolDecisions.reread()]),
  });
  const feed = createRequestFeed({
    ...{ live, chatOf },
    learnChats: async () => sessions.current() ?? deps.readSessions().catch(() => {}),
    connectors: () => ({ connectors: connectors.state.views, decisions: toolDecisions.state.decisions }),
    learnConnectors: knowledge.ensureFresh,
  });

  const askFolderConsent = ({ weakenings }: FolderConsentRequest) =>
    ask({
      title: 'Папка меняет правила работы ассистента',
      body: `В этой папке: ${weakenings.join('; ')}. Правила папки сильнее наших — согласие действует, пока они не изменятся, и не переживает перезапуск приложения.`,
      confirmLabel: 'Работать с этими правилами',
      cancelLabel: 'Отмена',
    });

  let isSameVisit = () => false;
  let asked: FolderConsentRequest | null = null;
  /** A task of the open chat waits for it. Who says no is asked again when they come back to the chat. */
  function askTaskConsent(): void {
    if (open.state.opening !== null) return;
    if (!isSameVisit()) asked = null;
    isSameVisit = open.watchWants();
    const chat = openChat();
    const consent = chat && threadOf(live.state.live, chat.sessionID).consent;
    if (!consent || consent.state === asked?.state) return;
    asked = consent;
    const { directory, state } = consent;
    void askFolderConsent(consent).then(async (agreed) => {
      if (!agreed) return;
      const allowed = await bridge().chat.allowFolderRules({ directory, state }).catch(refusalOf);
      if (!allowed.ok) tellFailure(REPLY_FAILED, allowed.reason);
    });
  }

  return {
    askFolderConsent,
    answers: createPersonAnswers({ live, feed, chatOf, toolDecisions, tellFailure }),
    follow() {
      const ends = [
        feed.follow(),
        open.subscribe(feed.chatsChanged),
        sessions.subscribe(feed.chatsChanged),
        open.subscribe(askTaskConsent),
        live.subscribe(askTaskConsent),
      ];
      return () => {
        for (const end of ends) end();
      };
    },
  };
}

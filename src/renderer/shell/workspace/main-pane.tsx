import { useLocalSessions } from '../../sidebar/queries/local-sessions.ts';
import { useSelected } from '../../state/use-selected.ts';
import { useFirstWords } from '../../turn/lifecycle/first-words.ts';
import { useLiveStore } from '../../turn/live/live-provider.tsx';
import { EngineFailurePane } from '../engine/engine-failure-pane.tsx';
import type { ActiveChat } from './active-chat.ts';
import { viewIdentity } from './chat-identities.ts';
import { chatTitle } from './chat-title.ts';
import { IdlePane } from './idle-pane.tsx';
import { OpeningNotice } from './opening-notice.tsx';
import { ChatSession } from './session/chat-session.tsx';
import { UnreadChat } from './unread-chat.tsx';
import { useWorkspace } from './workspace-context.ts';

/** The open chat, or why there is none. */
export function MainPane() {
  const { open, start } = useWorkspace();
  const chat = useSelected(open, (state) => state.chat);
  const failed = useSelected(start, ({ engine }) => engine.status === 'fatal');
  return (
    <>
      {failed && <EngineFailurePane onRetry={() => void start.bootstrap()} />}
      {/* What is being written there outlives the failure. */}
      <div hidden={failed} className="relative flex min-h-0 flex-1 flex-col">
        {chat && <OpeningNotice />}
        {chat ? <ChatView key={viewIdentity(chat)} chat={chat} /> : <IdlePane />}
      </div>
    </>
  );
}

function ChatView({ chat }: { chat: ActiveChat }) {
  const { start } = useWorkspace();
  const engineReady = useSelected(start, ({ engine }) => engine.status === 'ready');
  const sessions = useLocalSessions(useLiveStore(), engineReady);
  const title = chatTitle(chat, sessions, useFirstWords().known);
  return chat.unread ? <UnreadChat title={title} /> : <ChatSession chat={chat} title={title} />;
}

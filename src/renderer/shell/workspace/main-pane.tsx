import { useEffect, useState } from 'react';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { Button } from '../../kit/button.tsx';
import { takeFreeFocus } from '../../kit/focus-return.ts';
import { DialogPane } from '../../kit/pane-dialog.tsx';
import { useThreadFiles } from '../../library/library-queries.ts';
import { useLive, useLiveStore } from '../../live/live-provider.tsx';
import { countRunningTurns } from '../../live/live-store.ts';
import { openBugReport } from '../../settings/bug-report/bug-report-opening.ts';
import { useLocalSessions } from '../../sidebar/queries/local-sessions.ts';
import { type KnownWords, useFirstWords } from '../../sidebar/rows/first-words.ts';
import { REMOTE_UNTITLED, threadTitle } from '../../sidebar/rows/thread-titles.ts';
import { SKILLS_UPDATING, useSkillsUpdating } from '../../skills/skills-updating-note.tsx';
import { useSelected } from '../../state/observable.ts';
import { type ContextColumnState, useContextColumn } from '../context/use-context-column.ts';
import { EngineFailurePane, EngineRetryButton } from '../engine/engine-trouble.tsx';
import { engineStall, idlePane } from '../engine/engine-wording.ts';
import { type ActiveChat, sessionIdOf, viewIdentity } from './active-chat.ts';
import { useChatPanel } from './chat-panel.tsx';
import { ChatHeader } from './session/chat-header.tsx';
import { ChatSession } from './session/chat-session.tsx';
import { useWorkspace } from './workspace-services.ts';

/** The open chat, or why there is none. */
export function MainPane() {
  const { open, start } = useWorkspace();
  const chat = useSelected(open, (state) => state.chat);
  const engine = useSelected(start, (state) => state.engine);
  const files = useThreadFiles(sessionIdOf(chat)).data;
  const { side, dashboards } = useChatPanel();
  const column = useContextColumn({
    chat,
    fileCount: files?.length ?? null,
    dashboardsAdded: dashboards.addedDashboards,
    sidePanel: side,
  });
  const failed = engine.status === 'fatal';
  return (
    <>
      {failed && (
        <EngineFailurePane
          reason={engine.reason}
          onRetry={() => void start.bootstrap()}
          onReport={() => openBugReport(engine.reason)}
        />
      )}
      {/* What is being written there outlives the failure. */}
      <div hidden={failed} className="relative flex min-h-0 flex-1 flex-col">
        <DialogPane>
          {chat ? <ChatView key={viewIdentity(chat)} chat={chat} column={column} /> : <IdlePane />}
        </DialogPane>
        {chat && <PassingNotice />}
      </div>
    </>
  );
}

function ChatView({ chat, column }: { chat: ActiveChat; column: ContextColumnState }) {
  const { start } = useWorkspace();
  const engineReady = useSelected(start, ({ engine }) => engine.status === 'ready');
  const sessions = useLocalSessions(useLiveStore(), engineReady);
  const title = chatTitle(chat, sessions, useFirstWords().known);
  return chat.unread ? <UnreadChat title={title} /> : <ChatSession chat={chat} title={title} column={column} />;
}

/** What the open chat is called. */
function chatTitle(chat: ActiveChat, sessions: readonly LocalSession[], known: KnownWords): string {
  const { id, readOnly, title } = chat;
  if (readOnly) return title || REMOTE_UNTITLED;
  // One that isn't listed yet still has the title that it was born with.
  return threadTitle(
    sessions.find((session) => session.id === id) ?? { id, title: known.get(id)?.birth ?? null },
    known,
  );
}

/** In the place of a chat whose history can't be read: nothing can be written there, since it isn't known what came before. */
function UnreadChat({ title }: { readonly title: string }) {
  const { actions, start } = useWorkspace();
  // Once it has started, the chat is read again by itself.
  const engineStarts = useSelected(start, ({ engine }) => /^(re)?starting$/.test(engine.status));
  const [reading, setReading] = useState(false);
  const readAgain = async () => {
    setReading(true);
    await actions.reopenActive();
    setReading(false);
  };
  return (
    <>
      <ChatHeader title={title} />
      <div className="flex flex-1 flex-col items-center justify-center gap-4 px-4 pb-12 text-center">
        {engineStarts ? (
          <p role="status" className="animate-late text-muted-foreground">
            Запускаю ассистента…
          </p>
        ) : (
          <>
            <p role="alert" className="max-w-prose text-balance">
              Не удалось загрузить переписку. Попробуйте ещё раз.
            </p>
            <Button ref={takeFreeFocus} look="primary" off={reading} onClick={readAgain}>
              Повторить
            </Button>
          </>
        )}
      </div>
    </>
  );
}

const QUIET_MS = 1000;

/** Says over the open chat that newly chosen skills are on their way, or another chat that takes longer than a moment. */
function PassingNotice() {
  const { open } = useWorkspace();
  const opening = useSelected(open, (state) => state.opening);
  const [awaited, setAwaited] = useState<string | null>(null);
  useEffect(() => {
    const timer = setTimeout(() => setAwaited(opening), QUIET_MS);
    return () => clearTimeout(timer);
  }, [opening]);
  const isUpdating = useSkillsUpdating();
  // Until the answers under way are there, the assistant goes on with the skills that it has.
  const isAnswering = useLive((state) => countRunningTurns(state) > 0);
  const notice =
    opening !== null && opening === awaited ? 'Открываю чат…' : isUpdating && !isAnswering ? SKILLS_UPDATING : null;
  return (
    <div role="status" className="pointer-events-none absolute inset-x-0 top-12 z-20 flex justify-center">
      {notice && (
        <p className="animate-appear rounded-card border border-border bg-card px-3 py-1 text-small text-muted-foreground shadow-raised">
          {notice}
        </p>
      )}
    </div>
  );
}

/** In the place of a chat while none is open. */
function IdlePane() {
  const { open, actions, start } = useWorkspace();
  const opening = useSelected(open, (state) => state.opening !== null);
  const { engine, starting, problem } = useSelected(start, (state) => state);
  const engineReady = engine.status === 'ready' && !starting;
  const { message, action } = idlePane({ problem, stall: engineStall(engine), opening, engineReady });
  return (
    <div className="flex flex-1 flex-col items-center justify-center gap-4 px-4 pb-12 text-center">
      <p
        role={problem === null ? 'status' : 'alert'}
        className={`max-w-prose text-balance ${action === 'none' ? 'text-muted-foreground' : ''}`}
      >
        {/* Each waits a little before it is seen: the next may come at once. */}
        <span key={message} className={action === 'none' ? 'animate-late' : ''}>
          {message}
        </span>
      </p>
      {action === 'retry' && (
        <Button ref={takeFreeFocus} look="primary" onClick={() => void start.bootstrap()}>
          Повторить
        </Button>
      )}
      {action === 'retry-engine' && <EngineRetryButton ref={takeFreeFocus} onEngine={start.takeEngine} />}
      {action === 'new-chat' && (
        <Button ref={takeFreeFocus} look="primary" onClick={() => actions.newChat()}>
          Новый чат
        </Button>
      )}
    </div>
  );
}

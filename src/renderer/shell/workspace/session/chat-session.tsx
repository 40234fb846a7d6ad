import { useLayoutEffect, useRef, useState } from 'react';
import { useMenuCommand } from '../../../shortcuts/use-menu-command.ts';
import { useSelected } from '../../../state/use-selected.ts';
import { ThreadRuntimeProvider } from '../../../thread-runtime/use-thread.ts';
import { useRefreshAfterCompaction } from '../../../turn/lifecycle/use-compaction.ts';
import { useResumedTurn } from '../../../turn/lifecycle/use-resumed-turn.ts';
import { useStaleThreadCatchUp } from '../../../turn/lifecycle/use-stale-thread-catch-up.ts';
import { usePendingDecision } from '../../../turn/live/live-provider.tsx';
import { ForkProvider } from '../../../turn/rows/fork-action.tsx';
import { useReadingPlace } from '../../../turn/scrolling/use-reading-place.ts';
import { Thread } from '../../../turn/thread.tsx';
import { engineStall } from '../../engine/engine-state.ts';
import type { ActiveChat } from '../active-chat.ts';
import { sessionIdOf } from '../chat-identities.ts';
import { isReady } from '../engine/engine-start.ts';
import { useWorkspace } from '../workspace-context.ts';
import { ChatModelPicker } from './chat-model-picker.tsx';
import { createChatRuntime } from './chat-runtime.ts';
import { rememberShown } from './known-messages.ts';
import { SessionHeader } from './session-header.tsx';
import { useThreadReport } from './use-thread-report.ts';
import { useTurnTrouble } from './use-turn-trouble.ts';

/** One view of a chat. It goes on when the chat, so far a draft, becomes an engine session. */
export function ChatSession({ chat, title }: { readonly chat: ActiveChat; readonly title: string }) {
  const workspace = useWorkspace();
  const { open, actions, start, skills, connectors, unsent } = workspace;
  const latest = useRef(chat);
  useLayoutEffect(() => {
    latest.current = chat;
  }, [chat]);
  const [runtime] = useState(() => createChatRuntime(workspace, latest));
  useLayoutEffect(() => runtime.thread.dispose, [runtime]);
  useLayoutEffect(() => () => rememberShown(sessionIdOf(latest.current), runtime.thread.state.messages), [runtime]);
  useLayoutEffect(() => unsent.hold(runtime, () => latest.current), [unsent, runtime]);

  useResumedTurn(runtime, chat.unfinished);
  useStaleThreadCatchUp(runtime, chat, actions.reopenActive);
  useRefreshAfterCompaction(runtime, chat);
  useThreadReport(runtime.thread, open);

  const { readOnly, temporary = false } = chat;
  useMenuCommand('open-folder', () => void actions.changeFolder(), { enabled: !readOnly && !chat.legacy });

  useReadingPlace(sessionIdOf(chat));
  const sessionID = readOnly ? null : sessionIdOf(chat);
  const decision = usePendingDecision(sessionID);
  const trouble = useTurnTrouble(sessionID);
  const ready = useSelected(start, isReady);
  const stalled = useSelected(start, ({ engine }) => engineStall(engine) !== null);
  const known = useSelected(skills, (state) => state.skills);
  const views = useSelected(connectors, (state) => state.views);

  return (
    <ThreadRuntimeProvider value={runtime}>
      <ForkProvider value={temporary || readOnly ? null : actions.forkFromMessage}>
        <Thread
          header={<SessionHeader chat={chat} title={title} />}
          modelPicker={<ChatModelPicker />}
          skills={known}
          connectors={views}
          disabled={!ready}
          placeholder={ready ? 'Напишите сообщение' : stalled ? 'Ассистент не запущен' : 'Запускаю ассистента…'}
          readOnly={readOnly}
          onContinueHere={actions.continueHere}
          temporary={temporary}
          trouble={trouble}
          decisionPending={decision !== null}
          decisionCall={decision?.callID ?? null}
        />
      </ForkProvider>
    </ThreadRuntimeProvider>
  );
}

import { useMessage } from '../../thread-runtime/use-thread.ts';
import { FILE_PREPARATION_TOOL } from '../following/preparation-steps.ts';
import type { TurnTrouble } from '../following/turn-trouble.ts';
import { silencedStatus, turnSignal } from '../view/silence.ts';
import type { TurnView } from '../view/turn-view.ts';
import { lastSignalAt } from './last-signal.ts';
import { StatusRow } from './status-row.tsx';
import { useRunningClock } from './use-running-clock.ts';

interface TurnStatusLineProps {
  readonly view: TurnView;
  readonly startedAt: number | null;
  /** The engine can't reach the model of this chat. */
  readonly trouble: TurnTrouble | null;
}

/** The one line under an answer that says what is going on, and afterwards how it went. */
export function TurnStatusLine({ view, startedAt, trouble }: TurnStatusLineProps) {
  const { id, content } = useMessage((message) => message);
  const running = view.state === 'running';
  const now = useRunningClock(running);
  const turn = startedAt === null ? `message:${id}` : `turn:${startedAt}`;
  const signalAt = running ? lastSignalAt(turn, turnSignal(view, content, trouble)) : now;
  return (
    <StatusRow
      view={view}
      status={silencedStatus(view, { silentMs: now - signalAt, trouble })}
      startedAt={startedAt}
      now={now}
      cancels={running && content.some((part) => part.type === 'tool-call' && part.toolName === FILE_PREPARATION_TOOL)}
    />
  );
}

import RotateCw from 'lucide-react/icons/rotate-cw';
import { createContext, type ReactNode, useContext, useEffect, useState } from 'react';
import { createRecentMap } from '../../../shared/recent-map.ts';
import { FILE_PREPARATION_TOOL } from '../../composer/attachments/message-preparation.ts';
import type { TurnTrouble } from '../../engine/turn-trouble.ts';
import { Button } from '../../kit/button.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import type { MessagePart, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { useMessage, useThread } from '../../thread-runtime/use-thread.ts';
import { ASK_AGAIN, useAdvisedToAskAgain, useReload } from '../feed/ask-again.ts';
import type { TurnView } from '../view/turn-view.ts';
import {
  DocumentsFailedCard,
  readFailedDocuments,
  readRefusedTables,
  TablesRefusalCard,
  useCancelTurn,
} from './file-decisions.tsx';
import { StatusLabel, useHeldLabel } from './status-label.tsx';
import { formatDuration, type StatusLineState, silencedStatus, turnSignal } from './status-wording.ts';
import { TurnMark } from './turn-mark.tsx';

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
  const fileWait = running ? content.find(isFileWait) : undefined;
  const documents = readFailedDocuments(fileWait?.args);
  const tables = readRefusedTables(fileWait?.args);
  const decides = documents !== null || tables !== null;
  const status = silencedStatus(view, { silentMs: now - signalAt, trouble });
  return (
    <>
      {tables && <TablesRefusalCard {...tables} />}
      {documents && <DocumentsFailedCard {...documents} />}
      <StatusRow view={view} status={decides ? { ...status, kind: 'awaiting', mark: 'frozen' } : status}>
        {view.status.timer && startedAt !== null && <StatusTimer elapsedMs={Math.max(0, now - startedAt)} />}
        {fileWait && !decides && <CancelFileWait />}
      </StatusRow>
    </>
  );
}

const isFileWait = (part: MessagePart): part is ToolCallPart =>
  part.type === 'tool-call' && part.toolName === FILE_PREPARATION_TOOL;

const ANNOUNCE_MS = 3000;

interface StatusRowProps {
  readonly view: TurnView;
  /** What is shown; the view's own status doesn't know of silence. */
  readonly status: StatusLineState;
  /** What stands at its end. */
  readonly children: ReactNode;
}

function StatusRow({ view, status, children }: StatusRowProps) {
  const running = view.state === 'running';
  const [sawRunning, setSawRunning] = useState(running);
  if (running && !sawRunning) setSawRunning(true);
  // Whoever watched a turn is told that it went wrong, not that it went well: the answer says so itself.
  const speaks = running || (sawRunning && view.state !== 'done');

  const { label, kind } = useHeldLabel(status);
  const announced = useThrottled(speaks ? label : '', ANNOUNCE_MS);
  const failed = status.kind === 'failed';
  // Advice is of no use when its end is cut off.
  const wraps = failed || kind === 'worried' || status.wraps === true;
  return (
    <div
      data-turn-status={status.kind}
      data-status-target={status.label}
      // A list that is read out as it grows would read every second of the timer.
      aria-live="off"
      className={mergeClasses('flex gap-2 text-small text-muted-foreground', failed && 'text-destructive')}
    >
      <TurnMark mark={status.mark} />
      {/* A label that leaves has all of this room, however short the next one is. */}
      <div className="relative flex min-w-0 flex-1 flex-wrap gap-x-3">
        <StatusLabel label={label} title={view.detail ?? label} wraps={wraps} />
        {view.status.kind === 'failed' && <OutcomeActions view={view} />}
      </div>
      {children}
      {speaks && (
        <span role="status" aria-live="polite" className="sr-only">
          {announced}
        </span>
      )}
    </div>
  );
}

/** The newest value, but no more often than once in so many milliseconds; empty at first. */
function useThrottled(value: string, intervalMs: number): string {
  const [told, setTold] = useState({ value: '', at: 0 });
  useEffect(() => {
    if (value === told.value) return;
    const tell = () => setTold({ value, at: Date.now() });
    const timer = setTimeout(tell, Math.max(0, told.at + intervalMs - Date.now()));
    return () => clearTimeout(timer);
  }, [value, intervalMs, told]);
  return told.value;
}

/** Opens the report of a problem with this text; null where problems can't be reported. */
export const ReportProblemContext = createContext<((context: string) => void) | null>(null);

/** What the person can do about an answer that failed. */
function OutcomeActions({ view: { status, detail } }: { view: TurnView }) {
  const reload = useReload();
  const isAdvised = useAdvisedToAskAgain();
  const running = useThread((state) => state.running);
  const report = useContext(ReportProblemContext);
  return (
    <span className="flex gap-1">
      {reload && (
        <Button look="outline" size="small" className="h-7" disabled={running} onClick={reload}>
          {isAdvised && <RotateCw aria-hidden="true" size={14} />}
          {isAdvised ? ASK_AGAIN : 'Повторить'}
        </Button>
      )}
      {report && (
        <Button
          size="small"
          className="h-7"
          onClick={() => report([status.label, detail].filter(Boolean).join('\n\n'))}
        >
          Сообщить о проблеме
        </Button>
      )}
    </span>
  );
}

function CancelFileWait() {
  return (
    <Button size="small" className="-mr-2.5 h-7" onClick={useCancelTurn()}>
      Отменить
    </Button>
  );
}

/** Before that, the time says nothing. */
const TIMER_AFTER_MS = 5000;
const WIDEST_TIMER = '59 мин 59 с';

/** As wide as it can become from the start, so that nothing beside it moves. */
function StatusTimer({ elapsedMs }: { elapsedMs: number }) {
  return (
    <span className="grid shrink-0 py-1 text-right whitespace-nowrap tabular-nums *:[grid-area:1/1]">
      <span aria-hidden="true" className="invisible">
        {WIDEST_TIMER}
      </span>
      <span data-status-timer="">{elapsedMs >= TIMER_AFTER_MS && formatDuration(elapsedMs)}</span>
    </span>
  );
}

const TICK_MS = 1000;

/** The time in milliseconds, told once a second; it stands still while nobody needs it. */
function useRunningClock(active: boolean): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!active) return;
    const tell = () => setNow(Date.now());
    tell();
    const timer = setInterval(tell, TICK_MS);
    return () => clearInterval(timer);
  }, [active]);
  return now;
}

interface Signal {
  readonly signal: string;
  readonly at: number;
}

/** They outlive the view: a turn that is drawn anew has been silent for as long as before. */
const lastSignals = createRecentMap<string, Signal>();

/** When a turn gave its last sign of life; a signal is a text that changes with each. */
function lastSignalAt(turn: string, signal: string): number {
  const known = lastSignals.get(turn);
  if (known?.signal === signal) return known.at;
  const at = Date.now();
  lastSignals.set(turn, { signal, at });
  return at;
}

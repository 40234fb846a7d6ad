import { useState } from 'react';
import { mergeClasses } from '../../kit/merge-classes.ts';
import type { StatusLineState } from '../view/status-line-state.ts';
import type { TurnView } from '../view/turn-view.ts';
import { CancelFileWait } from './cancel-file-wait.tsx';
import { OutcomeActions } from './outcome-actions.tsx';
import { StatusLabel } from './status-label.tsx';
import { StatusMark } from './status-mark.tsx';
import { StatusTimer } from './status-timer.tsx';
import { useHeldLabel } from './use-held-label.ts';
import { useThrottled } from './use-throttled.ts';

const ANNOUNCE_MS = 3000;

interface StatusRowProps {
  readonly view: TurnView;
  /** What is shown; the view's own status doesn't know of silence. */
  readonly status: StatusLineState;
  readonly startedAt: number | null;
  readonly now: number;
  /** The turn waits for files, and can be cancelled here. */
  readonly cancels?: boolean;
}

export function StatusRow({ view, status, startedAt, now, cancels = false }: StatusRowProps) {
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
      <StatusMark mark={status.mark} />
      {/* A label that leaves has all of this room, however short the next one is. */}
      <div className="relative flex min-w-0 flex-1 flex-wrap gap-x-3">
        <StatusLabel label={label} title={view.detail ?? label} wraps={wraps} />
        {view.status.kind === 'failed' && <OutcomeActions view={view} />}
      </div>
      {view.status.timer && startedAt !== null && <StatusTimer elapsedMs={Math.max(0, now - startedAt)} />}
      {cancels && <CancelFileWait />}
      {speaks && (
        <span role="status" aria-live="polite" className="sr-only">
          {announced}
        </span>
      )}
    </div>
  );
}

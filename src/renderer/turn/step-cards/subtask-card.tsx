/*
 * Draws a delegated subtask as a card whose row opens the list of the helper's steps. The card
 * holds the open state and hands it, with the session and whether the step is still running, to
 * the hook that supplies the load. That load feeds both the label's count and the list below. It
 * can be a string for loading or failure, so it is narrowed before its data is read.
 */
import { useContext, useState } from 'react';
import { Chevron } from '../../kit/chevron.tsx';
import type { TurnStep } from '../steps/turn-step.ts';
import { subtaskLine } from '../view/subtask-run.ts';
import { RowHead } from './row-head.tsx';
import { StatusIcon } from './step-icons.tsx';
import { type SubtaskLoad, SubtaskLoaderContext, useSubtaskRun } from './use-subtask-run.ts';

interface SubtaskCardProps {
  readonly step: TurnStep;
  /** The line under one that failed. */
  readonly failure: string | null;
}

/** Work that the agent gave to a helper, with the helper's own steps under it. */
export function SubtaskCard({ step, failure }: SubtaskCardProps) {
  const [open, setOpen] = useState(false);
  const session = step.subtask?.session ?? null;
  // A waiting step counts as running, so an empty list is told as work just starting.
  const running = step.status === 'running' || step.status === 'waiting';
  const load = useSubtaskRun(session, open, running);
  // Needs both a loader from the context and a session; otherwise the row is plain text with no
  // chevron, and the card stays closed.
  const opens = useContext(SubtaskLoaderContext) !== null && session !== null;
  return (
    <div aria-live="off" data-turn-step="subtask" className="rounded-card border border-border bg-card">
      <RowHead
        lead={<StatusIcon status={step.status} calm />}
        label={subtaskLine(step, typeof load === 'string' ? undefined : load.count)}
        open={opens ? open : null}
        onPress={opens ? () => setOpen(!open) : null}
        className="min-h-9 px-3 font-medium"
      >
        {opens && <Chevron open={open} upright className="ml-auto" />}
      </RowHead>
      {failure && <p className="pr-3 pb-2 pl-8.75 text-small wrap-anywhere">{failure}</p>}
      {open && (
        <div className="pt-1 pr-3 pb-3 pl-8.75 text-small text-muted-foreground">
          <SubtaskSteps load={load} running={running} />
        </div>
      )}
    </div>
  );
}

function SubtaskSteps({ load, running }: { load: SubtaskLoad; running: boolean }) {
  // Both string states must be ruled out before the view is read.
  if (load === 'loading') return 'Загружаю шаги подзадачи…';
  if (load === 'failed') return 'Не удалось загрузить шаги подзадачи';
  const { steps } = load.view;
  // No steps means two things: still starting while it runs, or finished without needing any.
  if (steps.length === 0) return running ? 'Подзадача начинает работу…' : 'Подзадача обошлась без шагов';
  // Only tool steps get a status icon and the stronger text colour; the others show their bare
  // label, muted.
  return (
    <ol className="flex flex-col gap-1.5">
      {steps.map((step) => (
        <li key={step.key} className="flex gap-2">
          {step.kind === 'tool' && (
            <span className="flex h-5 items-center">
              <StatusIcon status={step.status} calm />
            </span>
          )}
          <span className={step.kind === 'tool' ? 'min-w-0 wrap-anywhere text-foreground' : 'min-w-0 wrap-anywhere'}>
            {step.kind === 'tool' ? subtaskLine(step) : step.label}
          </span>
        </li>
      ))}
    </ol>
  );
}

/*
 * Draws an agent's checklist and tells the answers of a chat which of them is to show it.
 * PlanScope derives the owner and whether work is under way from the thread, and shares both
 * through ShownPlanContext. PlanCard gets its plan as a prop: an unfinished one has a progress bar
 * and keeps its steps in view, a finished one has a button that folds them. `live` is passed down
 * to the marks, where it makes the ring of the current step spin.
 */
import Check from 'lucide-react/icons/check';
import { createContext, type ReactNode, useMemo, useState } from 'react';
import { Chevron } from '../../kit/chevron.tsx';
import { useThread } from '../../thread-runtime/use-thread.ts';
import { type PlanStep, type TurnPlan, threadPlanOwner } from '../view/turn-plan.ts';

interface ShownPlan {
  /** The answer that shows the chat's plan. */
  readonly owner: string | null;
  /** The agent is working, and not waiting for the person. */
  readonly atWork: boolean;
}

/**
 * Outside a PlanScope no answer owns the plan and nobody is at work.
 */
export const ShownPlanContext = createContext<ShownPlan>({ owner: null, atWork: false });

/** Around all answers of a chat, of which one shows the plan. */
export function PlanScope({ decisionPending, children }: { decisionPending: boolean; children: ReactNode }) {
  const owner = useThread(({ messages }) => threadPlanOwner(messages));
  // A decision that is pending outweighs a running thread: the agent then counts as waiting.
  const atWork = useThread(({ running }) => running) && !decisionPending;
  // Without the memo each render of PlanScope would make a new object and redraw all that read the
  // context, even with the same owner and state.
  return <ShownPlanContext value={useMemo(() => ({ owner, atWork }), [owner, atWork])}>{children}</ShownPlanContext>;
}

interface PlanCardProps {
  readonly plan: TurnPlan;
  readonly live: boolean;
}

/** The agent's checklist. Whoever saw it being worked off keeps it open at the end; later it is one line. */
export function PlanCard({ plan, live }: PlanCardProps) {
  // With 2 of 3 steps done the counter reads «2 из 3» and the bar is 67% wide. The width divides
  // by `total`, so an unfinished plan needs at least one step.
  const { done, total, finished } = plan;
  // The starting value counts only at mount. A card mounted unfinished has `open` true and keeps
  // it when `finished` turns true; one mounted finished starts folded.
  const [open, setOpen] = useState(!finished);
  const counter = `${done} из ${total}`;
  return (
    <fieldset
      aria-live="off"
      aria-label="План"
      data-plan-card={finished ? 'finished' : 'open'}
      className="min-w-0 rounded-card border border-border bg-card text-small"
    >
      {finished ? (
        <button
          type="button"
          aria-expanded={open}
          onClick={() => setOpen(!open)}
          className="flex min-h-9 w-full items-center gap-2 rounded-[inherit] px-3 text-left transition-colors hover:bg-muted/60"
        >
          <span className="font-semibold">План</span>
          <span className="text-muted-foreground tabular-nums">{counter} выполнено</span>
          <Chevron open={open} upright className="ml-auto" />
        </button>
      ) : (
        <div className="flex min-h-9 items-center gap-2 px-3">
          <span className="font-semibold">План</span>
          <span className="text-muted-foreground tabular-nums">{counter}</span>
          <div
            role="progressbar"
            aria-label="План"
            aria-valuemin={0}
            aria-valuemax={total}
            aria-valuenow={done}
            className="ml-2 h-1 flex-1 overflow-hidden rounded-full bg-muted"
          >
            <div
              className="h-full rounded-full bg-primary transition-[width] duration-300"
              style={{ width: `${Math.round((100 * done) / total)}%` }}
            />
          </div>
        </div>
      )}
      {(open || !finished) && (
        <ol className="flex flex-col gap-1.5 px-3 pt-1 pb-3">
          {plan.steps.map((step, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two steps may have one text
            <PlanLine key={index} step={step} live={live} />
          ))}
        </ol>
      )}
    </fieldset>
  );
}

/**
 * `satisfies` makes the compiler ask for an entry for each state, so a state added to PlanStep
 * can't be forgotten here or in SIGNS.
 */
const TEXTS = {
  done: 'text-muted-foreground line-through',
  current: 'font-semibold',
  pending: '',
} satisfies Record<PlanStep['state'], string>;

function PlanLine({ step: { text, state }, live }: { step: PlanStep; live: boolean }) {
  return (
    <li data-plan-step={state} className="flex gap-2.5">
      <span className="flex h-5 items-center">
        <Mark state={state} live={live} />
      </span>
      <span className={`min-w-0 wrap-anywhere ${TEXTS[state]}`}>{text}</span>
    </li>
  );
}

/**
 * Read out before the text of a step, since the drawn mark is hidden from screen readers. A
 * pending step gets no such word.
 */
const SIGNS = { done: 'Сделано: ', current: 'Сейчас: ', pending: '' } satisfies Record<PlanStep['state'], string>;

function Mark({ state, live }: { state: PlanStep['state']; live: boolean }) {
  // Made at each render because the current look depends on `live`. The transparent top edge
  // leaves a gap in the ring, without which its turning couldn't be seen.
  const look = {
    done: 'bg-primary text-primary-foreground',
    current: `border-2 border-primary ${live ? 'animate-spin border-t-transparent' : ''}`,
    pending: 'border-2 border-field-border',
  };
  return (
    <>
      <span
        aria-hidden="true"
        className={`flex size-4 shrink-0 items-center justify-center rounded-full ${look[state]}`}
      >
        {state === 'done' && <Check size={11} strokeWidth={3.5} />}
      </span>
      <span className="sr-only">{SIGNS[state]}</span>
    </>
  );
}

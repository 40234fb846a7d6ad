import type { StepOutcome, StepParams } from '../../shared/cursor-step.ts';
import type { FollowedButton } from './followed-button.ts';
import type { Handoff } from './handoff.ts';
import type { Selection } from './selection.ts';
import type { Stage } from './stage.ts';
import type { Target } from './step-target.ts';

/** One step that is being played. */
export interface StepRun {
  readonly stage: Stage;
  readonly target: Target;
  readonly params: StepParams;
  /** Of the text, whole: half of an emoji is no input. */
  readonly characters: readonly string[];
  readonly selection: Selection | null;
  /** One of several in a row: played quicker. */
  readonly series: boolean;
  /** That the person is to press. */
  readonly button: FollowedButton | null;
  handoff: Handoff | null;
  /** What whoever asked for the step is told. */
  result: StepOutcome | null | undefined;
}

/** What the step acts on. Where that has gone, whoever asked for the step is told. */
export function elementFor(run: StepRun, target = run.target): HTMLElement | null {
  const element = target.element();
  if (!element) run.result = 'missed';
  return element;
}

/** What happens to the page while a phase of a step is played. */
export interface PhaseEvent {
  /** `index`: of the repetition. */
  readonly start?: (index: number) => void;
  readonly frame?: (part: number) => void;
  readonly end?: () => void;
}

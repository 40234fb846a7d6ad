// `thinkOff`, `resolve` and `phases` wait for a caller.
import type { CursorPhase, CursorStep, StepOutcome } from '../../shared/cursor-step.ts';
import type { PageCommand } from './page-command.ts';

type Plain<Answer = 'ok'> = PageCommand<Record<never, never>, Answer>;
type Switch = PageCommand<{ readonly on?: boolean }, 'ok'>;

interface Point {
  readonly x: number;
  readonly y: number;
}

/** How the agent's cursor moves in a page, and acts there. */
export interface CursorCommands {
  /** Answers when the step is over: "missed" without its target, "ok", "undo" or "withdrawn" for a "handoff"… */
  readonly push: PageCommand<{ readonly step: CursorStep }, StepResult>;
  /** Ends all earlier steps first, unless `stop` is false. */
  readonly run: PageCommand<{ readonly steps?: readonly CursorStep[]; readonly stop?: boolean }, readonly StepResult[]>;
  /** The person has stopped the agent. */
  readonly stop: Plain<'stopped'>;
  /** Breaks off what it does; the cursor stays, and so does a button that waits for the person. */
  readonly cancel: Plain;
  /** The agent has its turn in this tab. */
  readonly 'spirit.turn': Switch;
  readonly 'spirit.end': Plain;
  /** Whether the tab is on screen: elsewhere every step is over at once. */
  readonly 'spirit.visible': Switch;
  readonly 'spirit.thinking': Plain;
  /** Thinks where it was before the page changed. */
  readonly 'spirit.after': PageCommand<{ readonly at?: Point }, 'ok'>;
  /** True: more steps follow soon. */
  readonly busy: Switch;
  readonly thinkOff: Plain;
  readonly resolve: PageCommand<{ readonly result?: string }, 'ok'>;
  /** Hides the cursor from pictures. */
  readonly 'spirit.veil': Switch;
  readonly state: Plain<CursorState | null>;
  readonly phases: PageCommand<{ readonly clear?: boolean }, readonly CursorPhase[]>;
  /** Waits until the page has come to rest, at most `max` milliseconds; true: it grew meanwhile. */
  readonly settle: PageCommand<{ readonly max?: number }, boolean>;

  /** Null: the cursor is hidden. */
  readonly 'spirit-where': Plain<Point | null>;
  /** Comes in from the window; null: it is here already, or was stopped. */
  readonly 'spirit-arrive': PageCommand<Point, Point | null>;
  /** Goes out towards the window. */
  readonly 'spirit-leave': PageCommand<Point, Point | null>;
}

export interface CursorState {
  readonly cmd: string | null;
  readonly phase: string | null;
  /** Null for what has no end. */
  readonly progress: number | null;
  readonly queue: number;
  readonly x: number;
  readonly y: number;
  readonly R: number;
  readonly fade: number;
  readonly think: number;
  readonly hold: number;
  readonly handoff: string | null;
  readonly native: boolean;
  readonly errors: number;
  readonly lastError: string | null;
  readonly hidden: boolean;
  readonly instant: boolean;
  readonly reduced: boolean;
  readonly frames: number;
  readonly turn: boolean;
  /** What the person is told beside a button, with the middle of the button that takes the input back. */
  readonly plaque: {
    readonly text: string;
    readonly undo: { readonly x: number; readonly y: number; readonly label: string };
  } | null;
}

/** Most steps have nothing to tell. */
export type StepResult = StepOutcome | PageStudy | null | undefined;

/** What a "study" step answers: how a long page loaded on while it was scrolled. */
export interface PageStudy {
  readonly loadedMore: number;
  readonly heightBefore: number;
  readonly heightAfter: number;
  readonly screens: number;
  readonly reachedEnd: boolean;
  readonly sec: number;
}

/** By which the model knows an element of a page, such as "l12". */
export const ELEMENT_NUMBER = /^[flbtrc]\d+$/;

/** One thing that the agent's cursor is to do: "click", "type", "choose", "reveal", "slide", "drag", "key", "handoff" and so on. */
export interface CursorStep {
  readonly primitive: string;
  /**
   * A selector or a number such as "l12"; or a record with one of `ref` (such a number), `pax` (a mark), `sel`, `text`
   * (with `exact`), `x` and `y` in pixels of the viewport, `fx` and `fy` as parts of it.
   */
  readonly target?: unknown;
  readonly params?: StepParams;
}

/** Each primitive reads its own. Times in seconds, but for `ms`. */
export interface StepParams {
  /** "type", "select". */
  readonly text?: string;
  /** "type": in place of what stands there. */
  readonly clear?: boolean;
  /** "type": texts longer than this are put in at once. */
  readonly instantOver?: number;
  /** "click": false only shows it. */
  readonly dispatch?: boolean;
  /** "click": without real input. */
  readonly dom?: boolean;
  /** "hold". */
  readonly ms?: number;
  /** "scroll": to `y`, or on `by` pixels. */
  readonly y?: number;
  readonly by?: number;
  readonly dur?: number;
  /** "drag": a target. */
  readonly to?: unknown;
  /** "choose": its text or value. */
  readonly option?: string;
  /** "slide": a number, "min" or "max". */
  readonly value?: string | number;
  /** "key", such as "Ctrl+A". */
  readonly key?: string;
  /** "wait". */
  readonly sec?: number;
  /** "waitFor". */
  readonly timeout?: number;
  /** "handoff". */
  readonly message?: string;
  readonly undoLabel?: string;
  readonly okLabel?: string;
  /** "think": false ends it. */
  readonly on?: boolean;
  /** "resolve": "undo" or "ok". */
  readonly result?: string;
  /** "study". */
  readonly maxScreens?: number;
  readonly maxSec?: number;
}

/** Real input that a page can't tell from a person's. Places in pixels of the page's viewport. */
export type NativeInput =
  | { readonly op: 'click' | 'down' | 'move' | 'up'; readonly x: number; readonly y: number }
  | { readonly op: 'char' | 'text'; readonly text: string }
  | { readonly op: 'key'; readonly key: string; readonly mod?: number; readonly commands?: readonly string[] };

export type HandoffDecision = 'ok' | 'undo' | 'withdrawn';

export interface HandoffNote {
  /** "undoing": it isn't known yet what has come of the old values. */
  readonly state: 'open' | 'undoing' | HandoffDecision;
  /** Of the button. */
  readonly name: string;
  /** How many fields got their old values back. */
  readonly n: number;
  /** What the person has to change back by hand. */
  readonly left?: readonly string[];
}

export type StepOutcome = HandoffDecision | 'missed' | 'found' | 'timeout' | 'scrolled';

/** A phase that was played. */
export interface CursorPhase {
  /** Seconds since the cursor's engine was made. */
  readonly t: number;
  readonly cmd: string | null;
  readonly phase: string;
  readonly hidden: boolean;
  readonly R: number;
  /** Pictures drawn so far. */
  readonly frames: number;
}

import type { StatusLineState } from '../view/status-line-state.ts';

const MARK_PERIOD_MS = 2000;
const AMPLITUDE_EASE_MS = 400;
/** After a pause, as in a hidden window, the pulse grows on instead of jumping. */
const MAX_STEP_MS = 64;

/** The mark at rest is frame 0. */
const DEEPEST = 5;

/** Where a mark is heading. */
export interface MarkCourse {
  /** 1 pulses, 0 rests. */
  readonly target: 0 | 1;
  readonly speed: number;
  readonly settlesAtOnce: boolean;
}

export interface MarkMotion {
  /** How deep it pulses now, up to 1. */
  readonly amplitude: number;
  readonly speed: number;
  readonly offset: number;
}

export function markCourse(mark: StatusLineState['mark'], reducedMotion: boolean): MarkCourse {
  return {
    target: !reducedMotion && (mark === 'animated' || mark === 'dim') ? 1 : 0,
    speed: mark === 'dim' ? 0.5 : 1,
    settlesAtOnce: reducedMotion || mark === 'static',
  };
}

/** Another speed goes on from where the pulse is. */
export function onCourse(motion: MarkMotion, { speed, settlesAtOnce }: MarkCourse, elapsedMs: number): MarkMotion {
  const offset = motion.offset + elapsedMs * (motion.speed - speed);
  return { amplitude: settlesAtOnce ? 0 : motion.amplitude, speed, offset };
}

export function eased(motion: MarkMotion, { target }: MarkCourse, passedMs: number): MarkMotion {
  const step = Math.min(Math.max(passedMs, 0), MAX_STEP_MS) / AMPLITUDE_EASE_MS;
  const amplitude = target === 1 ? Math.min(1, motion.amplitude + step) : Math.max(0, motion.amplitude - step);
  return { ...motion, amplitude };
}

export function markFrame({ amplitude, speed, offset }: MarkMotion, elapsedMs: number): number {
  const phase = (elapsedMs * speed + offset) / MARK_PERIOD_MS;
  const wave = (1 - Math.cos(2 * Math.PI * phase)) / 2;
  return Math.round(amplitude ** 2 * (3 - 2 * amplitude) * wave * DEEPEST);
}

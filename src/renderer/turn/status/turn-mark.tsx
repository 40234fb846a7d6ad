import { useEffect, useRef, useState } from 'react';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { OrvantaMark, SMALL_MARK } from '../../kit/orvanta-mark.tsx';
import { useReducedMotion } from '../../kit/use-media-query.ts';
import type { StatusLineState } from './status-wording.ts';

const MARK_SIZE = 14;

/** From the mark at rest to the deepest point of its pulse: its bar closes, then it draws together. */
const MARK_FRAMES = [
  SMALL_MARK,
  'M8 8H248V248H8ZM90 153V177H166V153Z',
  'M8 8H248V248H8Z',
  'M15 15H241V241H15Z',
  'M22 22H234V234H22Z',
  'M28 28H228V228H28Z',
];

/** The mark at the head of the status line: it pulses while work goes on. */
export function TurnMark({ mark }: { mark: StatusLineState['mark'] }) {
  const { frame, cycling } = useMarkFrame(mark);
  return (
    <span
      aria-hidden="true"
      data-mark-state={mark}
      data-mark-frame={frame}
      data-mark-cycling={cycling || undefined}
      className={mergeClasses('flex h-7 w-4 shrink-0 items-center justify-center', mark === 'dim' && 'opacity-40')}
    >
      <OrvantaMark
        size={MARK_SIZE}
        path={MARK_FRAMES[frame] ?? SMALL_MARK}
        {...(mark === 'static' && { color: 'currentcolor' })}
      />
    </span>
  );
}

/** One origin for all marks of the page, so that they pulse in step. */
const ORIGIN = performance.now();

interface DrawnMark {
  readonly frame: number;
  readonly cycling: boolean;
}

function useMarkFrame(mark: StatusLineState['mark']): DrawnMark {
  const reducedMotion = useReducedMotion();
  const { target, speed, settlesAtOnce } = markCourse(mark, reducedMotion);
  const motion = useRef<MarkMotion>({ amplitude: target, speed, offset: 0 });
  const [frame, setFrame] = useState(() => markFrame(motion.current, performance.now() - ORIGIN));

  useEffect(() => {
    const course = { target, speed, settlesAtOnce };
    let last = performance.now();
    motion.current = onCourse(motion.current, course, last - ORIGIN);
    const settled = () => target === 0 && motion.current.amplitude === 0;
    if (settled()) {
      setFrame(0);
      return;
    }
    const leave = onEachTick((time) => {
      motion.current = eased(motion.current, course, time - last);
      last = time;
      setFrame(markFrame(motion.current, time - ORIGIN));
      if (settled()) leave();
    });
    return leave;
  }, [target, speed, settlesAtOnce]);
  return { frame: settlesAtOnce ? 0 : frame, cycling: target > 0 };
}

const MARK_PERIOD_MS = 2000;
const AMPLITUDE_EASE_MS = 400;
/** After a pause, as in a hidden window, the pulse grows on instead of jumping. */
const MAX_STEP_MS = 64;

/** Where a mark is heading. */
interface MarkCourse {
  /** 1 pulses, 0 rests. */
  readonly target: 0 | 1;
  readonly speed: number;
  readonly settlesAtOnce: boolean;
}

interface MarkMotion {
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
  return Math.round(amplitude ** 2 * (3 - 2 * amplitude) * wave * (MARK_FRAMES.length - 1));
}

type TickListener = (time: number) => void;

/** The mark has six forms in a second. Asking for each frame would have the page laid out and painted for each, too. */
const TICK_MS = 50;
const listeners = new Set<TickListener>();
let clock: number | undefined;

/** One clock for all marks on the page; it stands still while none moves. */
function onEachTick(listener: TickListener): () => void {
  listeners.add(listener);
  clock ??= window.setInterval(tick, TICK_MS);
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    clearInterval(clock);
    clock = undefined;
  };
}

function tick(): void {
  if (document.hidden) return;
  const now = performance.now();
  for (const listener of [...listeners]) listener(now);
}

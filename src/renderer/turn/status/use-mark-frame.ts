/*
 * Computes which frame of a pulsing mark to draw, and whether it is cycling. Each render derives a
 * course from the mark and the reduced-motion setting; the effect then eases the motion held in a
 * ref toward that course, frame by frame, and publishes the result as state. Because the ref
 * outlives a change of course, a new one starts from the motion reached so far.
 */
import { useEffect, useRef, useState } from 'react';
import { useReducedMotion } from '../../kit/use-reduced-motion.ts';
import type { StatusLineState } from '../view/status-line-state.ts';
import { onEachFrame } from './frame-loop.ts';
import { eased, type MarkMotion, markCourse, markFrame, onCourse } from './mark-motion.ts';

/** One origin for all marks of the page, so that they pulse in step. */
const ORIGIN = performance.now();

interface DrawnMark {
  readonly frame: number;
  readonly cycling: boolean;
}

export function useMarkFrame(mark: StatusLineState['mark']): DrawnMark {
  const reducedMotion = useReducedMotion();
  const { target, speed, settlesAtOnce } = markCourse(mark, reducedMotion);
  const motion = useRef<MarkMotion>({ amplitude: target, speed, offset: 0 });
  const [frame, setFrame] = useState(() => markFrame(motion.current, performance.now() - ORIGIN));

  useEffect(() => {
    const course = { target, speed, settlesAtOnce };
    let last = performance.now();
    motion.current = onCourse(motion.current, course, last - ORIGIN);
    // Exact zero ends the loop; with a target above zero it runs until the course changes or the
    // component unmounts.
    const settled = () => target === 0 && motion.current.amplitude === 0;
    if (settled()) {
      setFrame(0);
      return;
    }
    const leave = onEachFrame((time) => {
      motion.current = eased(motion.current, course, time - last);
      last = time;
      setFrame(markFrame(motion.current, time - ORIGIN));
      if (settled()) leave();
    });
    return leave;
  }, [target, speed, settlesAtOnce]);
  // Returns 0 in the same render, without waiting for the effect to store it.
  return { frame: settlesAtOnce ? 0 : frame, cycling: target > 0 };
}

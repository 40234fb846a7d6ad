import { ease, sstep } from '../spirit/easing.ts';
import type { Pair, PointOf, Spirit, SpiritStep } from '../spirit/spirit.ts';

/** So near the cursor counts as there. */
const ARRIVED_PX = 12;
const NEAR_PX = 24;
const NEAR_SECONDS = 0.12;

const distanceTo = ({ head }: Spirit, [x, y]: Pair) => Math.hypot(head.x - x, head.y - y);

export const hasArrived = (spirit: Spirit, point: Pair) => distanceTo(spirit, point) < ARRIVED_PX;

/** Where it left, if it was hidden; true if it was. */
function comeIntoView(spirit: Spirit): boolean {
  const { hidden } = spirit;
  if (hidden) spirit.appearAt(spirit.tgt);
  spirit.hidden = false;
  return hidden;
}

interface Flight {
  readonly label: string;
  readonly dur: number;
  readonly size: number;
  readonly to: PointOf;
  /** Then it doesn't cross the page: it fades out here and in there. */
  readonly isReduced: boolean;
  /** Before it leaves; false: there is no need to fly. */
  readonly start?: () => boolean;
}

/** The way to a point, wherever that moves meanwhile. */
export function flight(spirit: Spirit, { label, dur, size, to, isReduced, start }: Flight): SpiritStep {
  let from: Pair = [0, 0];
  let radius = 0;
  let appears = false;
  let isThere = false;
  const step: SpiritStep = {
    label,
    dur: dur / spirit.P.speed,
    to,
    start() {
      if (start && !start()) {
        isThere = true;
        step.dur = 0;
        return;
      }
      appears = comeIntoView(spirit);
      if (!appears && distanceTo(spirit, to()) < NEAR_PX) step.dur = Math.min(step.dur, NEAR_SECONDS);
      from = spirit.tgt;
      radius = spirit.Rt;
      spirit.grip = 1;
    },
    fn(part) {
      if (step.dur === 0) return;
      const [x, y] = to();
      if (isReduced) {
        spirit.Rt = size;
        if (part < 0.5 && !appears) {
          spirit.tgt = from;
          spirit.fade = 1 - ease(2 * part);
          return;
        }
        if (!isThere) {
          spirit.appearAt([x, y]);
          spirit.R = size;
        }
        isThere = true;
        spirit.tgt = [x, y];
        spirit.fade = ease(appears ? part : 2 * part - 1);
        return;
      }
      const way = ease(part);
      spirit.tgt = [from[0] + (x - from[0]) * way, from[1] + (y - from[1]) * way];
      spirit.Rt = radius + (size - radius) * sstep((part - 0.1) / 0.75);
      if (appears) spirit.fade = ease(Math.min(1, 2.5 * part));
    },
  };
  return step;
}

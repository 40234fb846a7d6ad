/*
 * Queues timed steps that grow the cursor at an edge and bring it inside, or shrink it and fade it
 * out there. The steps move `tgt` and `Rt`, and the spirit's springs follow. While `free` is set,
 * the margin doesn't hold the cursor off the edge; the last step of either crossing clears it.
 */
import { clamp, ease, sstep } from './easing.ts';
import type { Pair, Spirit } from './spirit.ts';

/** How the cursor comes over the edge of its layer and goes there: beyond it another one takes over. */

/** Resolves with where it appeared; null if it was seen already, or was stopped. */
export async function arrive(spirit: Spirit, at: Pair): Promise<Pair | null> {
  if (!spirit.hidden) return null;
  const { halts } = spirit;
  spirit.free = true;
  await spirit.enqueue('arrive', [
    {
      label: 'Появление',
      dur: 0.9,
      start() {
        spirit.hidden = false;
        spirit.appearAt(at);
      },
      fn(part) {
        spirit.tgt = at;
        spirit.Rt = spirit.big;
        spirit.fade = ease(Math.min(1, 1.4 * part));
      },
    },
  ]);
  // A cancel also resolves the queued promise, so only a changed `halts` tells a stop from a
  // finished step. Without this check a stopped cursor would still queue its entry.
  if (spirit.halts !== halts) return null;
  const entered: Pair = [spirit.head.x, spirit.head.y];
  await spirit.enqueue('arrive', [
    {
      label: 'Вход',
      dur: 0.5 / spirit.P.speed + 0.05,
      fn(part) {
        const [x, y] = spirit.withinMargin(at);
        const way = ease(part);
        spirit.tgt = [at[0] + (x - at[0]) * way, at[1] + (y - at[1]) * way];
      },
      end() {
        spirit.free = false;
      },
    },
  ]);
  return entered;
}

/** Resolves with where it vanished; null if it was stopped. */
export async function leave(spirit: Spirit, edge: Pair): Promise<Pair | null> {
  let from = spirit.tgt;
  let radius = spirit.Rt;
  // Stays null when the steps are dropped, since a cancel doesn't run their `end`.
  let left: Pair | null = null;
  await spirit.enqueue('leave', [
    {
      label: 'Уход',
      dur: 0.45 / spirit.P.speed,
      start() {
        spirit.free = true;
        // Read again at the start, because steps queued earlier may have moved the target
        // meanwhile.
        from = spirit.tgt;
        radius = spirit.Rt;
      },
      fn(part) {
        const way = ease(part);
        spirit.tgt = [from[0] + (edge[0] - from[0]) * way, from[1] + (edge[1] - from[1]) * way];
        spirit.Rt = radius + (spirit.small - radius) * sstep((part - 0.1) / 0.75);
      },
    },
    {
      label: 'Уход',
      dur: 0.25,
      fn(part) {
        const { head } = spirit;
        spirit.tgt = edge;
        spirit.fade = clamp(1 - part, 0, 1);
        // The spring may still lag behind, so the head itself is drawn to the edge while its speed
        // dies.
        head.x += (edge[0] - head.x) * part;
        head.y += (edge[1] - head.y) * part;
        head.vx *= 1 - part;
        head.vy *= 1 - part;
      },
      end() {
        left = [spirit.head.x, spirit.head.y];
        spirit.hidden = true;
        spirit.free = false;
      },
    },
  ]);
  return left;
}

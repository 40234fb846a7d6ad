import type { SpiritBody } from './spirit-body.ts';
import { seeThrough } from './spirit-styles.ts';

/** Of a touch: radii in pixels, the time in seconds. */
const RIPPLE = { from: 6, to: 36, width: 2, alpha: 0.55, dur: 0.6 };

/** A ring that runs out from where the cursor touched. */
export function showRipple(
  layer: HTMLElement,
  [x, y]: readonly [number, number],
  color: SpiritBody['P']['color'],
): void {
  const { from, to, width, alpha, dur } = RIPPLE;
  const ring = document.createElement('div');
  Object.assign(ring.style, {
    position: 'absolute',
    left: `${x}px`,
    top: `${y}px`,
    boxSizing: 'border-box',
    border: `${width}px solid ${seeThrough(color, alpha)}`,
    borderRadius: '50%',
    transform: 'translate(-50%, -50%)',
  });
  layer.append(ring);
  const sizeAt = (radius: number) => ({ width: `${radius * 2 + width}px`, height: `${radius * 2 + width}px` });
  const run = ring.animate(
    [
      { ...sizeAt(from), opacity: 1 },
      { ...sizeAt(to), opacity: 0 },
    ],
    dur * 1000,
  );
  run.onfinish = run.oncancel = () => ring.remove();
}

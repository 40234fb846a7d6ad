const STEP = 0.5;
const FURTHEST = 3;

export type ZoomAction = 'zoom-in' | 'zoom-out' | 'reset-zoom';

const STEPS: Readonly<Record<ZoomAction, (level: number) => number>> = {
  'zoom-in': (level) => level + STEP,
  'zoom-out': (level) => level - STEP,
  'reset-zoom': () => 0,
};

/** One of the levels that the menu can choose. */
export function isZoomLevel(value: unknown): value is number {
  return typeof value === 'number' && Math.abs(value) <= FURTHEST && Number.isInteger(value / STEP);
}

/** A level that a page can show, whatever was stored. */
export function boundedZoomLevel(level: number | undefined): number {
  return Number.isFinite(level) ? Math.max(-FURTHEST, Math.min(Number(level), FURTHEST)) : 0;
}

export function nextZoomLevel(level: number, action: ZoomAction): number {
  return boundedZoomLevel(STEPS[action](boundedZoomLevel(level)));
}

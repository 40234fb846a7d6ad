import type { Bounds } from './browser-thread.ts';

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** Where the shown page lies in the window, for the agent's cursor on its way between the two. */
export interface CursorFrame {
  readonly bounds: Bounds;
  readonly appZoom: number;
  readonly pageZoom: number;
}

/** A zoom that can be divided by. */
export const zoomOf = (factor: number) => (Number.isFinite(factor) && factor > 0 ? factor : 1);

/** Where the shown page lies, in CSS pixels of the window. */
export function browserArea({ bounds, appZoom }: CursorFrame): Bounds {
  const zoom = zoomOf(appZoom);
  return { x: bounds.x / zoom, y: bounds.y / zoom, width: bounds.width / zoom, height: bounds.height / zoom };
}

const isInside = ({ x, y }: Point, area: Bounds) =>
  x >= area.x && x <= area.x + area.width && y >= area.y && y <= area.y + area.height;

/** Where the straight way between two points crosses the border of an area; null when it doesn't change sides. */
export function crossing(from: Point, to: Point, area: Bounds): Point | null {
  const leaves = isInside(from, area);
  if (isInside(to, area) === leaves) return null;
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const sides = [
    { way: -dx, room: from.x - area.x },
    { way: dx, room: area.x + area.width - from.x },
    { way: -dy, room: from.y - area.y },
    { way: dy, room: area.y + area.height - from.y },
  ];
  const entered = Math.max(0, ...sides.filter(({ way }) => way < 0).map(({ way, room }) => room / way));
  const left = Math.min(1, ...sides.filter(({ way }) => way > 0).map(({ way, room }) => room / way));
  const part = leaves ? left : entered;
  return { x: from.x + dx * part, y: from.y + dy * part };
}

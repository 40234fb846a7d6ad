import type { Point } from '../../drawing/drawn-menu.ts';

const MARGIN = 8;
/** Lets the first item of a submenu stand in line with the item that opened it. */
const LIST_PADDING = 6;

const within = (start: number, size: number, room: number) => Math.max(MARGIN, Math.min(start, room - size - MARGIN));

/** Below and to the right of the point, or above it where there is no room below. */
export function placeAtPoint(list: HTMLElement, { x, y }: Point) {
  const { width, height } = list.getBoundingClientRect();
  const fitsBelow = y + height + MARGIN <= innerHeight;
  const fitsAbove = y - height >= MARGIN;
  moveTo(list, within(x, width, innerWidth), fitsBelow || !fitsAbove ? within(y, height, innerHeight) : y - height);
}

/** To the right of the item, or to its left where there is no room. */
export function placeBeside(list: HTMLElement, item: HTMLElement) {
  const { width, height } = list.getBoundingClientRect();
  const { left, right, top } = item.getBoundingClientRect();
  const fitsRight = right + width + MARGIN <= innerWidth;
  const x = fitsRight ? right + LIST_PADDING - 2 : left - width - LIST_PADDING + 2;
  moveTo(list, within(x, width, innerWidth), within(top - LIST_PADDING, height, innerHeight));
}

function moveTo(list: HTMLElement, left: number, top: number) {
  list.style.left = `${Math.round(left)}px`;
  list.style.top = `${Math.round(top)}px`;
}

/*
 * Works out where the two overlay thumbs stand for a scrolling element and writes that into their
 * styles. `readScroller` does the part that needs computed styles, once per element; `drawThumbs`
 * can then run at each frame with measurements alone. It computes a thumb's span along its track,
 * cuts it to what the window and the clipping ancestors leave visible, and returns the travel by
 * which pointer movement can be turned into scrolling.
 */
import { AXES, type Axis, hasRoom, scrollRange, type Thumbs } from './scroll-axis.ts';

const THICKNESS = 10;
const MIN_LENGTH = 24;
const SCROLLABLE = ['auto', 'scroll', 'overlay'];

/** An element with what its styles say, which is read once. */
export interface Scroller {
  readonly element: Element;
  readonly scrolls: Readonly<Record<Axis, boolean>>;
  /** The ancestors that may hide a part of it. */
  readonly clippedBy: readonly Element[];
}

/** How far a thumb can move, and how far that scrolls, in pixels. */
export interface Travel {
  readonly thumb: number;
  readonly scroll: number;
}

interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export function readScroller(element: Element): Scroller {
  const style = getComputedStyle(element);
  // "hidden" is left out: such an element can be scrolled by code, but gets no thumb.
  const scrolls = (axis: Axis) => SCROLLABLE.includes(style[AXES[axis].overflow]);
  return {
    element,
    scrolls: { vertical: scrolls('vertical'), horizontal: scrolls('horizontal') },
    clippedBy: clippingAncestors(element),
  };
}

function clippingAncestors(element: Element): readonly Element[] {
  const clipping: Element[] = [];
  for (let ancestor = element.parentElement; ancestor; ancestor = ancestor.parentElement) {
    const { overflowX, overflowY, position } = getComputedStyle(ancestor);
    if (overflowX !== 'visible' || overflowY !== 'visible') clipping.push(ancestor);
    // A fixed box is normally laid out against the window, so what stands above it doesn't clip
    // it. It is itself added before the loop ends.
    if (position === 'fixed') break;
  }
  return clipping;
}

/** Puts each thumb where the element stands, or hides it; gives how far each can travel. */
export function drawThumbs({ element, scrolls, clippedBy }: Scroller, thumbs: Thumbs): Readonly<Record<Axis, Travel>> {
  const client = clientBox(element);
  const visible = visibleBox(clippedBy);
  const shows = (axis: Axis) => scrolls[axis] && hasRoom(element, axis);
  // With both thumbs showing, each track gives up its last 10 px, so that they don't meet in the
  // corner.
  const corner = shows('vertical') && shows('horizontal') ? THICKNESS : 0;

  const vertical = thumbSpan(element, 'vertical', corner);
  // Only the drawn part is cut. The travel keeps the full length, so a half-hidden thumb still
  // scrolls at the same rate.
  const top = Math.max(client.top + vertical.offset, visible.top);
  const bottom = Math.min(client.top + vertical.offset + vertical.length, visible.bottom);
  const x = Math.min(client.right, visible.right) - THICKNESS;
  place(thumbs.vertical, shows('vertical') && { x, y: top, width: THICKNESS, height: bottom - top });

  const horizontal = thumbSpan(element, 'horizontal', corner);
  const left = Math.max(client.left + horizontal.offset, visible.left);
  const right = Math.min(client.left + horizontal.offset + horizontal.length, visible.right);
  const y = Math.min(client.bottom, visible.bottom) - THICKNESS;
  place(thumbs.horizontal, shows('horizontal') && { x: left, y, width: right - left, height: THICKNESS });

  return { vertical: vertical.travel, horizontal: horizontal.travel };
}

function thumbSpan(element: Element, axis: Axis, corner: number) {
  const { clientSize, scrollSize, position } = AXES[axis];
  const range = scrollRange(element, axis);
  const track = element[clientSize] - corner;
  // The thumb is to its track as the visible part is to the content: 200 px of 1000 on a track of
  // 190 gives 38. Long content would make it too thin to grab, hence the least length of 24.
  const length = Math.max(MIN_LENGTH, (track * element[clientSize]) / Math.max(element[scrollSize], 1));
  const travel: Travel = { thumb: track - length, scroll: range };
  // Kept within 0 and 1, so that scrolling past an edge doesn't push the thumb off its track. With
  // a range of 800, position 400 gives 0.5, and a thumb that can travel 152 stands at 76.
  const progress = Math.min(Math.max(element[position] / Math.max(range, 1), 0), 1);
  return { length, travel, offset: travel.thumb * progress };
}

function place(thumb: HTMLElement, box: false | { x: number; y: number; width: number; height: number }): void {
  // Cutting can leave a negative size, which means that nothing of the thumb is in view. A hidden
  // thumb keeps its last place, so it fades out where it stood.
  const visible = box && box.width > 0 && box.height > 0;
  thumb.toggleAttribute('data-visible', visible);
  if (!visible) return;
  thumb.style.width = `${box.width}px`;
  thumb.style.height = `${box.height}px`;
  thumb.style.transform = `translate(${box.x}px, ${box.y}px)`;
}

function clientBox(element: Element): Box {
  // The page's own rectangle moves up as the page scrolls, while its thumbs must stay with the
  // window, so its corner is taken as 0, 0.
  const corner = element === document.scrollingElement ? { left: 0, top: 0 } : element.getBoundingClientRect();
  const left = corner.left + element.clientLeft;
  const top = corner.top + element.clientTop;
  return { left, top, right: left + element.clientWidth, bottom: top + element.clientHeight };
}

function visibleBox(clippedBy: readonly Element[]): Box {
  let box: Box = { left: 0, top: 0, right: innerWidth, bottom: innerHeight };
  for (const ancestor of clippedBy) {
    const { left, top, right, bottom } = ancestor.getBoundingClientRect();
    box = {
      left: Math.max(box.left, left),
      top: Math.max(box.top, top),
      right: Math.min(box.right, right),
      bottom: Math.min(box.bottom, bottom),
    };
  }
  return box;
}

/** What each axis is called on an element, in its style and on a pointer. */
export const AXES = {
  vertical: {
    overflow: 'overflowY',
    clientSize: 'clientHeight',
    scrollSize: 'scrollHeight',
    position: 'scrollTop',
    pointer: 'clientY',
  },
  horizontal: {
    overflow: 'overflowX',
    clientSize: 'clientWidth',
    scrollSize: 'scrollWidth',
    position: 'scrollLeft',
    pointer: 'clientX',
  },
} as const;

export type Axis = keyof typeof AXES;
export type Thumbs = Readonly<Record<Axis, HTMLElement>>;

/** How far the element can be scrolled, in pixels. */
export function scrollRange(element: Element, axis: Axis): number {
  return element[AXES[axis].scrollSize] - element[AXES[axis].clientSize];
}

/** A single pixel is what rounding leaves. */
export function hasRoom(element: Element, axis: Axis): boolean {
  return scrollRange(element, axis) > 1;
}

/** Where content can be seen, in pixels of its document's viewport: what lies outside is cut, or can't be scrolled to. */
export interface Reach {
  readonly top: number;
  readonly bottom: number;
  readonly left: number;
  readonly right: number;
}

export const EVERYWHERE: Reach = { top: -Infinity, bottom: Infinity, left: -Infinity, right: Infinity };

/** What of an element's style decides where it and its content are seen. */
export type BoxStyle = Pick<
  CSSStyleDeclaration,
  | 'display'
  | 'position'
  | 'opacity'
  | 'filter'
  | 'scale'
  | 'transform'
  | 'perspective'
  | 'clipPath'
  | 'clip'
  | 'overflowX'
  | 'overflowY'
  | 'contain'
>;

/** A box must reach this far past an edge to count as inside. */
const EDGE_PX = 1;

/** A box without a size has no place that could be outside. */
export function isOutside(box: DOMRect, reach: Reach): boolean {
  return (
    box.width > 0 &&
    box.height > 0 &&
    (box.right <= reach.left + EDGE_PX ||
      box.left >= reach.right - EDGE_PX ||
      box.bottom <= reach.top + EDGE_PX ||
      box.top >= reach.bottom - EDGE_PX)
  );
}

export function intersect(one: Reach, other: Reach): Reach {
  if (one === EVERYWHERE) return other;
  if (other === EVERYWHERE) return one;
  return {
    top: Math.max(one.top, other.top),
    bottom: Math.min(one.bottom, other.bottom),
    left: Math.max(one.left, other.left),
    right: Math.min(one.right, other.right),
  };
}

/** Outside of this an element and all its content aren't painted. */
export function paintedArea(style: BoxStyle, box: DOMRect): Reach {
  let area = EVERYWHERE;
  const { clipPath, clip } = style;
  if (clipPath && clipPath !== 'none') area = insetArea(clipPath, box) ?? box;
  if (clip.startsWith('rect(')) {
    const [top, right, bottom, left] = clip.slice(5, -1).split(/[\s,]+/);
    const offset = (value: string | undefined, from: number, open: number, otherwise: number) => {
      if (value === 'auto') return open;
      const pixels = Number.parseFloat(value ?? '');
      return Number.isNaN(pixels) ? otherwise : from + pixels;
    };
    area = intersect(area, {
      top: offset(top, box.top, -Infinity, box.top),
      right: offset(right, box.left, Infinity, box.right),
      bottom: offset(bottom, box.top, Infinity, box.bottom),
      left: offset(left, box.left, -Infinity, box.left),
    });
  }
  return area;
}

function insetArea(clipPath: string, box: DOMRect): Reach | null {
  const sides = /^inset\((.*)\)/.exec(clipPath)?.[1]?.split(' round ')[0]?.trim().split(/\s+/);
  if (!sides) return null;
  const pixels = (side: string | undefined, size: number) => {
    const number = Number.parseFloat(side ?? '') || 0;
    return side?.endsWith('%') ? (number / 100) * size : number;
  };
  const [top, right = top, bottom = top, left = right] = sides;
  return {
    top: box.top + pixels(top, box.height),
    right: box.right - pixels(right, box.width),
    bottom: box.bottom - pixels(bottom, box.height),
    left: box.left + pixels(left, box.width),
  };
}

/** Where an element's content can be seen, if `reach` is what its surroundings leave of it. */
export function contentReach(element: Element, style: BoxStyle, box: DOMRect, reach: Reach): Reach {
  const { documentElement, body } = element.ownerDocument;
  if (style.display === 'inline' || element === documentElement || element === body) return reach;
  const { overflowX, overflowY } = style;
  const contained = /paint|strict|content/.test(style.contain);
  if (overflowX === 'visible' && overflowY === 'visible' && !contained) return reach;
  let { top, bottom, left, right } = reach;
  // What is scrolled out of sight can be scrolled back, wherever the box itself stands.
  if (scrolls(overflowY) && element.scrollHeight > element.clientHeight) {
    top = box.top - element.scrollTop;
    bottom = top + element.scrollHeight;
  } else if (contained || overflowY !== 'visible') {
    top = Math.max(top, box.top);
    bottom = Math.min(bottom, box.bottom);
  }
  if (scrolls(overflowX) && element.scrollWidth > element.clientWidth) {
    const start = getComputedStyle(element).direction === 'rtl' ? box.right - element.scrollWidth : box.left;
    left = start - element.scrollLeft;
    right = left + element.scrollWidth;
  } else if (contained || overflowX !== 'visible') {
    left = Math.max(left, box.left);
    right = Math.min(right, box.right);
  }
  return { top, bottom, left, right };
}

const scrolls = (overflow: string) => overflow === 'auto' || overflow === 'scroll';

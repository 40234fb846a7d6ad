import { boxOf, elementAtPoint, withFrames } from '../spirit/box-of.ts';
import { clamp } from '../spirit/easing.ts';

/** What scrolls by less is no scroller: a page is often a margin higher than its screen. */
const LEAST_PX = 40;

/** What the wheel moves in the middle of the screen: many sites keep the page as it is and scroll a box within it. */
export function pageScroller(): Element {
  const page = document.scrollingElement ?? document.documentElement;
  if (canScroll(page)) return page;
  const middle = elementAtPoint(innerWidth / 2, innerHeight / 2);
  return (middle && scrollerAround(middle)) ?? page;
}

/** The nearest, which may be the element itself. */
export function scrollerAround(element: Element): Element | null {
  for (let at: Element | null = element; at; at = outside(at)) if (canScroll(at)) return at;
  return null;
}

export function outside(element: Element): Element | null {
  if (element.parentElement) return element.parentElement;
  const root = element.getRootNode();
  return root instanceof ShadowRoot ? root.host : (element.ownerDocument.defaultView?.frameElement ?? null);
}

export const isWithin = (element: Element, holder: Element): boolean => {
  for (let at: Element | null = element; at; at = outside(at)) if (at === holder) return true;
  return false;
};

function canScroll(element: Element): boolean {
  if (element.scrollHeight - element.clientHeight <= LEAST_PX) return false;
  const { scrollingElement, documentElement, body } = element.ownerDocument;
  const { overflowY } = getComputedStyle(element);
  const ofPage = getComputedStyle(documentElement).overflowY;
  // Where the page itself has no overflow of its own, that of its body is the window's.
  const isWindow = element === scrollingElement || (element === body && ofPage === 'visible');
  if (!isWindow) return /auto|scroll/.test(overflowY);
  return (
    element === scrollingElement &&
    !/hidden|clip/.test(ofPage === 'visible' && body ? getComputedStyle(body).overflowY : ofPage)
  );
}

/** The part of the screen that a scroller fills. */
export function viewOf(scroller: Element): { readonly top: number; readonly bottom: number } {
  const isPage = scroller === scroller.ownerDocument.scrollingElement;
  const top = isPage ? withFrames(new DOMRect(), scroller).y : boxOf(scroller).top + scroller.clientTop;
  return { top: Math.max(0, top), bottom: Math.min(innerHeight, top + scroller.clientHeight) };
}

export interface ScrollWay {
  readonly scroller: Element;
  readonly to: number;
}

/** Where in the room that is left a person would have what they look at. */
const COMFORTABLE = 0.35;

/**
 * How to scroll an element clear of a strip that stays at the edge of the screen: a menu, the head of a table, the
 * buttons of a form. Null where none lies over it, or no scrolling helps.
 */
export function wayClear(element: Element): ScrollWay | null {
  const { top, left, width, height } = boxOf(element);
  const middle = top + height / 2;
  const strip = stripAt(left + width / 2, middle);
  if (!strip || isWithin(strip, element) || isWithin(element, strip)) return null;
  const { top: start, bottom: end } = boxOf(strip);
  const isAbove = end <= innerHeight / 2;
  if (!isAbove && start < innerHeight / 2) return null;
  for (let at: Element | null = element; at; at = outside(at)) {
    if (at !== element && canScroll(at)) {
      const view = viewOf(at);
      const from = isAbove ? Math.max(view.top, end) : view.top;
      const to = isAbove ? view.bottom : Math.min(view.bottom, start);
      const wanted = from + COMFORTABLE * Math.max(0, to - from - height);
      const { scrollTop, scrollHeight, clientHeight } = at;
      const next = clamp(scrollTop + top - wanted, 0, scrollHeight - clientHeight);
      const reached = middle - (next - scrollTop);
      if (reached > from && reached < to) return { scroller: at, to: next };
    }
    if (getComputedStyle(at).position === 'fixed') return null;
  }
  return null;
}

/** What is there stays where it is while the page scrolls up and down. */
function stripAt(x: number, y: number): Element | null {
  for (let at = elementAtPoint(x, y); at; at = outside(at)) {
    const { position, top, bottom } = getComputedStyle(at);
    if (position === 'fixed' || (position === 'sticky' && (top !== 'auto' || bottom !== 'auto'))) return at;
  }
  return null;
}

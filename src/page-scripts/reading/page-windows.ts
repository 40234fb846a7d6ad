import { boxOf, elementAtPoint } from '../../cursor/spirit/box-of.ts';
import { holds } from '../forms/marks.ts';
import { parentOf, styleOf } from '../seeing/seen-element.ts';
import { keptWhileStill, screenSize } from './page-sight.ts';

/** "over": it takes the page's place. "beside": it leaves the page free, as a bar for cookies or a chat does. */
export type WindowKind = 'over' | 'beside';

/** Those that the agent itself has opened: they are not in its way. */
export const ownWindows = new WeakSet<Element>();

export function windowKindOf(element: Element, tag: string, role: string | null): WindowKind | null {
  const isNamed =
    tag === 'dialog'
      ? (element as HTMLDialogElement).open
      : role === 'dialog' || role === 'alertdialog' || element.getAttribute('aria-modal') === 'true';
  if (isNamed) return isModal(element) || ownWindows.has(element) || isInMiddle(element) ? 'over' : 'beside';
  return isCalledWindow(element) ? 'over' : null;
}

/** Bars for cookies often say so of themselves, with the page free behind them. */
const isModal = (element: Element) =>
  element.matches(':modal') ||
  isPageShaded(document) ||
  (element.getAttribute('aria-modal') === 'true' && !(styleOf(element).position === 'fixed' && isPageFree(document)));

function isInMiddle(element: Element): boolean {
  const { width, height } = screenSize();
  const { left, right, top, bottom } = boxOf(element);
  if (left < width / 2 && right > width / 2 && top < height / 2 && bottom > height / 2) return true;
  // What it shows may be larger than itself.
  const middle = middleOfScreen(document);
  return !!middle && holds(element, middle);
}

const middleOfScreen = keptWhileStill((page: Document) => {
  const { width, height } = screenSize();
  return elementAtPoint(width / 2, height / 2, page);
});

/** Something empty lies over all of the page and keeps the person from it. */
const isPageShaded = keptWhileStill((page: Document) => {
  const middle = middleOfScreen(page);
  if (!middle || styleOf(middle).position !== 'fixed' || hasContent(middle)) return false;
  const { width, height } = boxOf(middle);
  return width >= screenSize().width && height >= screenSize().height;
});

/** A press in the middle of the screen reaches what belongs to the page. */
const isPageFree = keptWhileStill((page: Document) => {
  const middle = middleOfScreen(page);
  if (!middle || middle === page.body || middle === page.documentElement) return false;
  const { width, height } = screenSize();
  for (let at: Element | null = middle; at; at = parentOf(at)) {
    if (styleOf(at).position !== 'fixed') continue;
    const layer = boxOf(at);
    if (layer.width >= width && layer.height >= height) return false;
  }
  return true;
});

const CONTENT = 'a, button, input, select, textarea, img, iframe, canvas, video';

const hasContent = (element: Element) => /\S/.test(element.textContent) || !!element.querySelector(CONTENT);

/** By its class alone: pictures, cards and banners have such parts, too. */
function isCalledWindow(element: Element): boolean {
  if (!/modal|popup|overlay|lightbox/i.test(element.getAttribute('class') ?? '')) return false;
  const { position, pointerEvents } = styleOf(element);
  if (!/^(?:fixed|absolute)$/.test(position) || pointerEvents === 'none') return false;
  const { width, height } = element.getBoundingClientRect();
  // The shade behind a dialog is called so, too.
  return width >= 160 && height >= 80 && isInMiddle(element) && liesOverPage(element) && hasContent(element);
}

/** It is placed against the screen or the page itself, not against a part of it. */
function liesOverPage(element: Element): boolean {
  let isFree = true;
  for (let at: Element | null = element; at && at !== at.ownerDocument.body; ) {
    const { position } = styleOf(at);
    if (position === 'fixed') return true;
    if (position !== 'absolute') isFree = false;
    at = (at as Partial<HTMLElement>).offsetParent ?? null;
  }
  return isFree;
}

import { isClearField, isTickable } from '../../cursor/choreography/field-kinds.ts';
import { boxOf } from '../../cursor/spirit/box-of.ts';
import { parentOf, styleOf } from '../seeing/seen-element.ts';
import { screenSize, seen } from './page-sight.ts';

/** How far before the beginning of the page something must stand to be parked there. */
const PARKED_PX = -200;

/** Whether an element is drawn at all. */
export function isRendered(element: Element): boolean {
  if (!isDrawn(element)) return false;
  const { right, bottom } = element.getBoundingClientRect();
  return (right + scrollX >= PARKED_PX && bottom + scrollY >= PARKED_PX) || seen.inside(element) !== null;
}

/** Wherever it stands. `box`: its own, where the caller has it. */
export function isDrawn(element: Element, box = element.getBoundingClientRect()): boolean {
  if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) {
    // It has no box of its own, but what it holds may be drawn.
    const parent = styleOf(element).display === 'contents' && parentOf(element);
    return parent !== false && (!parent || isDrawn(parent));
  }
  if (box.width > 1 || box.height > 1) return true;
  const first = element.firstElementChild;
  if (first && first.getBoundingClientRect().width > 1) return true;
  return (
    /^(?:a|span)$/.test(element.localName) && /\S/.test(element.textContent) && element.getClientRects().length > 0
  );
}

export function isVisible(element: Element): boolean {
  return element.isConnected && !element.closest('[hidden], [aria-hidden="true"]') && isRendered(element);
}

export function firstLabel(element: Element): HTMLElement | undefined {
  return (element as Partial<HTMLInputElement>).labels?.[0];
}

/** Sites hide the input and draw its label, boxes to tick also inside of the label, or what was chosen in its place. */
export function isDrawnOtherwise(element: Element): boolean {
  if (element.localName !== 'input' || element.getAttribute('aria-hidden') === 'true') return false;
  if (isClearField(element)) return true;
  const label = firstLabel(element);
  return !!label && (isTickable(element) || !label.contains(element)) && isRendered(label);
}

/** The outermost element that hides this one. */
export function hiddenRootOf(element: Element): Element | null {
  let root: Element | null = null;
  for (let at: Element | null = element; at; at = parentOf(at))
    if ((at.getAttribute('aria-hidden') === 'true' || !isRendered(at)) && !isDrawnOtherwise(at)) root = at;
  return root;
}

export const isOnScreen = (element: Element) => isBoxOnScreen(boxOf(element));

export function isBoxOnScreen({ width, height, top, bottom, left, right }: DOMRect): boolean {
  const screen = screenSize();
  return width > 0 && height > 0 && bottom > 0 && top < screen.height && right > 0 && left < screen.width;
}

/** An element taller than this part of the screen says little about where its text is. */
const TALL = 0.8;

/** `parent`: the box around the text. */
export function isTextOnScreen(text: Text, parent: DOMRect): boolean {
  const isOn = isBoxOnScreen(parent);
  if (!isOn || parent.height <= screenSize().height * TALL) return isOn;
  const range = text.ownerDocument.createRange();
  range.selectNodeContents(text);
  const { top, bottom, width } = boxOf(range);
  return bottom > 0 && top < screenSize().height && width > 0;
}

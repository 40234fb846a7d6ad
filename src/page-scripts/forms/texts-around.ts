import { cleanText } from '../seeing/clean-text.ts';
import { styleOf } from '../seeing/seen-element.ts';

const HUGE_CHARS = 20_000;
const PARKED_PX = -500;

export function isShown(element: Element): boolean {
  // Also knows what is folded into a closed part of the page.
  if (!element.checkVisibility({ visibilityProperty: true }) || Number(styleOf(element).opacity) <= 0.05) return false;
  const { width, height, right } = element.getBoundingClientRect();
  return width >= 2 && height >= 2 && right > PARKED_PX && !element.closest('[hidden], [aria-hidden="true"]');
}

/** The outermost of so many ancestors that doesn't hold half the page. */
export function surroundingsOf(element: Element, levels: number): Element | null {
  let surroundings: Element | null = null;
  for (const ancestor of ancestorsOf(element, levels)) surroundings = ancestor;
  return surroundings;
}

/** Nearest first, up to one that holds half the page. */
export function* ancestorsOf(element: Element, levels: number): Generator<Element> {
  let ancestor = element.parentElement;
  for (let level = 0; ancestor && level < levels && !isHuge(ancestor); level++) {
    yield ancestor;
    ancestor = ancestor.parentElement;
  }
}

function isHuge(element: Element): boolean {
  const walker = element.ownerDocument.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let length = 0;
  while (length <= HUGE_CHARS && walker.nextNode()) length += (walker.currentNode as Text).length;
  return length > HUGE_CHARS;
}

/** Texts that stand before an element within a box around it, the nearest first. */
export function* textsBefore(element: Element, box: Element): Generator<{ text: string; parent: Element }> {
  const walker = element.ownerDocument.createTreeWalker(box, NodeFilter.SHOW_TEXT);
  walker.currentNode = element;
  while (walker.previousNode()) yield* shownText(walker.currentNode);
}

export function* textsAfter(element: Element, box: Element): Generator<{ text: string; parent: Element }> {
  const walker = element.ownerDocument.createTreeWalker(box, NodeFilter.SHOW_TEXT);
  walker.currentNode = element;
  while (walker.nextNode()) if (!element.contains(walker.currentNode)) yield* shownText(walker.currentNode);
}

function* shownText(node: Node): Generator<{ text: string; parent: Element }> {
  const text = cleanText(node.nodeValue);
  const parent = node.parentElement;
  if (text && parent && isShown(parent)) yield { text, parent };
}

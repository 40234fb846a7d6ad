/*
 * Finds the element that a text names, in two passes. The first compares the names of the scanned
 * elements, the second single text nodes, and both rank what they find by whether it is on the
 * screen, elsewhere or hidden. A match on the screen ends the search at once; a hidden one is
 * still returned, with what hides it, so the caller can say why it can't be reached.
 */
import { normalText } from '../seeing/clean-text.ts';
import { isInOwnLayer } from '../seeing/own-layer.ts';
import { nameOf } from './element-names.ts';
import { scanPage } from './page-scan.ts';
import { hiddenRootOf, isOnScreen } from './shown-elements.ts';

export interface TextSpec {
  readonly text: string;
  /** Unless false, the whole text must be the same. */
  readonly exact?: boolean;
}

export interface TextTarget {
  readonly element: Element;
  readonly hidden: Element | null;
}

const UNREAD = /^(?:script|style|noscript|template)$/;

/** On the screen, elsewhere in the page, hidden. */
type Rank = 0 | 1 | 3;

/** What a person means who names an element by its text: rather something to press, rather on the screen. */
export function elementByText({ text, exact }: TextSpec): TextTarget | null {
  const wanted = normalText(text);
  // An empty text would be included in every name when `exact` is false.
  if (!wanted) return null;
  const matches = (candidate: string) => {
    const compared = normalText(candidate);
    return exact === false ? compared.includes(wanted) : compared === wanted;
  };
  const ranked = (element: Element, hidden: Element | null) => {
    const rank: Rank = hidden ? 3 : isOnScreen(element) ? 0 : 1;
    return { element, hidden, rank };
  };

  let best: (TextTarget & { readonly rank: Rank }) | null = null;
  for (const { element, context } of scanPage().elements) {
    if (!matches(nameOf(element, context.hidden !== null))) continue;
    const found = ranked(element, context.hidden);
    // Only a better rank replaces, so among equals the first one stays.
    if (!best || found.rank < best.rank) best = found;
    if (best.rank === 0) return best;
  }

  let isPlain = false;
  const texts = document.createTreeWalker(document.body ?? document.documentElement, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const node = texts.currentNode as Text;
    const element = node.parentElement;
    if (!element || !matches(node.data) || UNREAD.test(element.localName) || isInOwnLayer(element)) continue;
    const found = ranked(element, hiddenRootOf(element));
    const isApart = best && !best.element.contains(element) && !element.contains(best.element);
    // At equal rank a text replaces a named element only once, and only if neither contains the
    // other; otherwise it is the same thing found again.
    if (!best || found.rank < best.rank || (!isPlain && found.rank === best.rank && isApart)) {
      best = found;
      isPlain = true;
      if (found.rank === 0) break;
    }
  }
  return best;
}

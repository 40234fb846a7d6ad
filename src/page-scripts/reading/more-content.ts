/*
 * Tells whether scrolling is likely to bring more content. It looks near the bottom of the
 * scrolled page, first for elements that look like loaders, then for text that speaks of loading.
 * Both passes share one position test, and the first hit ends the search.
 */
import { pageScroller, viewOf } from '../../cursor/choreography/scrollers.ts';
import { isInOwnLayer } from '../seeing/own-layer.ts';
import { lookAnew } from './page-sight.ts';
import { isVisible } from './shown-elements.ts';

const LOADERS =
  '.loader, .loading, .spinner, [aria-busy="true"], [class*="lazy"], [class*="sentinel"], [class*="infinite"]';
const MOST_TEXTS = 5000;
const NEAR_SCREENS = 2;

/** Whether something near the end of the page promises more on scrolling. */
export function needsMore(): boolean {
  lookAnew();
  const page = pageScroller();
  const { scrollHeight, scrollTop, clientHeight } = page;
  // Measuring from here makes the distance independent of scrolling: with a scrollHeight of 5000
  // and a clientHeight of 800, tops beyond 3400 count.
  const start = viewOf(page).top - scrollTop;
  const isAtEnd = (element: Element) =>
    element.getBoundingClientRect().top - start > scrollHeight - NEAR_SCREENS * clientHeight && isVisible(element);
  for (const loader of document.querySelectorAll(LOADERS)) if (isAtEnd(loader) && !isInOwnLayer(loader)) return true;

  const texts = document.createTreeWalker(document.body ?? document.documentElement, NodeFilter.SHOW_TEXT);
  for (let index = 0; index < MOST_TEXTS && texts.nextNode(); index += 1) {
    const { nodeValue, parentElement } = texts.currentNode;
    if (parentElement && /загрузк|подгруж|loading/i.test(nodeValue ?? '') && isAtEnd(parentElement)) return true;
  }
  return false;
}

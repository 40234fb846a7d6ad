import { markedElements } from '../forms/marks.ts';
import { isPlainClickable, PLAIN_TAGS } from './element-kinds.ts';
import { lookAnew } from './page-sight.ts';

const PRESSABLE = 'a[href], button, summary, [role="button"], [role="link"], [aria-hidden="true"]';

/**
 * Marks what looks like something to press and doesn't say so, and counts what only its listeners can tell. Asked before
 * a page is read, it saves reading it twice.
 */
export function markPlainClickables(): number {
  lookAnew();
  for (const element of markedElements(PLAIN_TAGS.join()))
    if (!element.closest(PRESSABLE) && element.checkVisibility()) isPlainClickable(element);
  return Array.from(markedElements('[data-pcand="?"]')).length;
}

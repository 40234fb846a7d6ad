import { shortText } from '../seeing/clean-text.ts';
import { isInOwnLayer } from '../seeing/own-layer.ts';
import { shownText } from './element-names.ts';
import { refOf } from './element-numbers.ts';
import { isVisible } from './shown-elements.ts';
import { cellsOf } from './table-rows.ts';

const ITEMS = 'tr, li, [role="row"], [role="option"], [role="treeitem"], [role="gridcell"]';
const LISTS = '[role="listbox"], [role="tree"], [role="grid"], ul[class*="list"], ol[class*="list"]';
const PLAIN_ITEMS = 'li:is(:not([role]), [role="none"], [role="presentation"])';
const MOST_ITEMS = 5;
const NAME_CHARS = 90;

const SELECTED_CLASS = /(?:^|[\s-])(?:selected|active|current|checked|highlight(?:ed)?)(?=\s|$)/i;

/** Whether a page shows a row or an item as chosen. */
export function isSelected(item: Element): boolean {
  return (
    item.getAttribute('aria-selected') === 'true' ||
    item.getAttribute('aria-checked') === 'true' ||
    !/^(?:false)?$/.test(item.getAttribute('aria-current') ?? '') ||
    SELECTED_CLASS.test(item.getAttribute('class') ?? '') ||
    item.querySelector('input:checked') !== null
  );
}

/** The first chosen rows and items of the page. */
export function selectedItems(): Element[] {
  const items: Element[] = [];
  for (const item of document.querySelectorAll(ITEMS)) {
    if (items.length === MOST_ITEMS) break;
    if (!isSelected(item) || (item.matches(PLAIN_ITEMS) && !item.closest(LISTS))) continue;
    if (items.some((taken) => taken.contains(item)) || isInOwnLayer(item) || !isVisible(item)) continue;
    // Lists that a site draws itself have a second one for screen readers, without a size.
    if (item.getBoundingClientRect().width === 0) continue;
    items.push(item);
  }
  return items;
}

/** How the model reads such an item; numbers it. */
export function itemToken(item: Element): string {
  const isRow = item.localName === 'tr';
  const ref = refOf(item, isRow || item.getAttribute('role') === 'row' ? 'r' : 'b');
  return `[${ref} ${shortText(isRow ? cellsOf(item).join(' | ') : shownText(item), NAME_CHARS)}]`;
}

/*
 * Draws one column of menu rows and moves the focus among them. One pass over the items fills a
 * map from every row to its item, which tells what was clicked, and a list of the usable rows,
 * which the keyboard functions walk. Separators and disabled items are in the map only, so arrows
 * and typed letters pass them by. The caller hands in the focused element each time.
 */
import type { DrawnItem } from '../../drawing/drawn-menu.ts';
import { createTypeAhead } from '../type-ahead.ts';

/** One column of items: the menu itself or one of its submenus. */
export interface MenuList {
  readonly element: HTMLElement;
  /**
   * Null for an element that is no row of this list, such as the list itself.
   */
  itemOf(row: HTMLElement): DrawnItem | null;
  /** Focuses the first item for 1, the last one for -1. */
  focusEnd(direction: 1 | -1): void;
  /** Goes round at the ends. */
  focusNext(current: Element | null, direction: 1 | -1): void;
  /** Focuses an item whose label begins with what is being typed, looking from the present one on. */
  focusTyped(current: Element | null, press: KeyboardEvent): void;
}

export function createMenuList(items: readonly DrawnItem[], name: string): MenuList {
  const element = document.createElement('div');
  element.role = 'menu';
  element.tabIndex = -1;
  if (name) element.ariaLabel = name;

  const rows = new Map<HTMLElement, DrawnItem>();
  const usable: { row: HTMLElement; label: string }[] = [];
  for (const item of items) {
    const row = item.kind === 'separator' ? drawSeparator() : drawItem(item);
    rows.set(row, item);
    if (item.kind !== 'separator' && !item.disabled) usable.push({ row, label: item.label });
  }
  // A map keeps the order of insertion, so the rows stand in the order of the items.
  element.append(...rows.keys());

  // Built from `usable` in its order, so an index the search gives fits that list and not `items`.
  const search = createTypeAhead(usable.map(({ label }) => label));
  const indexOf = (current: Element | null) => usable.findIndex(({ row }) => row === current);
  const focusEnd = (direction: 1 | -1) => usable.at(direction === 1 ? 0 : -1)?.row.focus();

  return {
    element,
    itemOf: (row) => rows.get(row) ?? null,
    focusEnd,
    focusNext(current, direction) {
      const index = indexOf(current);
      // Nothing usable is focused, as when the menu has just opened: down starts at the first row,
      // up at the last.
      if (index === -1) focusEnd(direction);
      else usable.at((index + direction) % usable.length)?.row.focus();
    },
    focusTyped(current, press) {
      // Without a match the index is -1, which finds no row, and the focus stays where it is.
      usable[search(press, indexOf(current)) ?? -1]?.row.focus();
    },
  };
}

function drawSeparator() {
  const line = document.createElement('div');
  line.role = 'separator';
  return line;
}

function drawItem(item: Exclude<DrawnItem, { kind: 'separator' }>) {
  const row = document.createElement('div');
  // Lets scripts focus the row while it stays out of the Tab order.
  row.tabIndex = -1;
  row.role = item.kind === 'radio' ? 'menuitemradio' : 'menuitem';
  if (item.disabled) row.ariaDisabled = 'true';
  if (item.kind === 'radio') {
    row.ariaChecked = String(item.checked);
    row.append(part('mark'));
  }
  row.append(part('label', item.label));
  if (item.kind === 'submenu') {
    row.ariaHasPopup = 'menu';
    row.ariaExpanded = 'false';
    row.append(part('arrow'));
  } else if (item.keys) {
    row.append(part('keys', item.keys));
  }
  return row;
}

function part(name: string, text = '') {
  const element = document.createElement('span');
  element.className = name;
  element.textContent = text;
  return element;
}

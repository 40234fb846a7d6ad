import type { DrawnItem, Point } from '../../drawing/drawn-menu.ts';
import { createMenuList, type MenuList } from './menu-list.ts';

interface Level {
  readonly list: MenuList;
  /** The item that this list belongs to; null for the menu itself. */
  readonly opener: HTMLElement | null;
}

/** A menu with the submenus that are open now, each beside the one before. */
export interface MenuLevels {
  /** The list that `item` stands in, or the deepest one. */
  listAround(item: Element | null): MenuList;
  /** Chooses an item, or opens its submenu. */
  choose(item: HTMLElement, byKey: boolean): void;
  /** Opens the item's submenu, if it has one, and closes those that belong to other items. */
  follow(item: HTMLElement): void;
  /** Closes the deepest submenu; false when none is open. */
  leaveSubmenu(): boolean;
}

export function createMenuLevels(
  parent: HTMLElement,
  items: readonly DrawnItem[],
  point: Point,
  onChoice: (number: number) => void,
): MenuLevels {
  const levels: Level[] = [];
  const open = (shown: readonly DrawnItem[], name: string, opener: HTMLElement | null) => {
    const list = createMenuList(shown, name);
    parent.append(list.element);
    levels.push({ list, opener });
    return list;
  };
  const closeBelow = (level: number) => {
    for (const { list, opener } of levels.splice(level + 1)) {
      list.element.remove();
      if (opener) opener.ariaExpanded = 'false';
    }
  };
  const levelOf = (item: Element | null) => levels.findIndex(({ list }) => list.element.contains(item));

  const follow = (item: HTMLElement) => {
    const level = levelOf(item);
    if (levels[level + 1]?.opener === item) return;
    closeBelow(level);
    const drawn = levels[level]?.list.itemOf(item);
    if (drawn?.kind !== 'submenu' || drawn.disabled) return;
    placeBeside(open(drawn.items, drawn.label, item).element, item);
    item.ariaExpanded = 'true';
  };

  const menu = open(items, '', null);
  placeAtPoint(menu.element, point);
  menu.element.focus();

  return {
    follow,
    listAround: (item) => (levels[levelOf(item)] ?? levels.at(-1)!).list,
    choose(item, byKey) {
      const drawn = levels[levelOf(item)]?.list.itemOf(item);
      if (!drawn || drawn.kind === 'separator' || drawn.disabled) return;
      if (drawn.kind !== 'submenu') return onChoice(drawn.number);
      follow(item);
      if (byKey) levels.at(-1)!.list.focusEnd(1);
    },
    leaveSubmenu() {
      const opener = levels.at(-1)?.opener;
      if (!opener) return false;
      closeBelow(levels.length - 2);
      opener.focus();
      return true;
    },
  };
}

const MARGIN = 8;
/** Lets the first item of a submenu stand in line with the item that opened it. */
const LIST_PADDING = 6;

const within = (start: number, size: number, room: number) => Math.max(MARGIN, Math.min(start, room - size - MARGIN));

/** Below and to the right of the point, or above it where there is no room below. */
function placeAtPoint(list: HTMLElement, { x, y }: Point) {
  const { width, height } = list.getBoundingClientRect();
  const fitsBelow = y + height + MARGIN <= innerHeight;
  const fitsAbove = y - height >= MARGIN;
  moveTo(list, within(x, width, innerWidth), fitsBelow || !fitsAbove ? within(y, height, innerHeight) : y - height);
}

/** To the right of the item, or to its left where there is no room. */
function placeBeside(list: HTMLElement, item: HTMLElement) {
  const { width, height } = list.getBoundingClientRect();
  const { left, right, top } = item.getBoundingClientRect();
  const fitsRight = right + width + MARGIN <= innerWidth;
  const x = fitsRight ? right + LIST_PADDING - 2 : left - width - LIST_PADDING + 2;
  moveTo(list, within(x, width, innerWidth), within(top - LIST_PADDING, height, innerHeight));
}

function moveTo(list: HTMLElement, left: number, top: number) {
  list.style.left = `${Math.round(left)}px`;
  list.style.top = `${Math.round(top)}px`;
}

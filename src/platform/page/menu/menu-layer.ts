import type { DrawnItem, Point } from '../../drawing/drawn-menu.ts';
import type { Look } from '../../drawing/look.ts';
import { openLayer } from '../layer.ts';
import styles from './menu.css?inline';
import { createMenuKeys } from './menu-keys.ts';
import { createMenuLevels } from './menu-levels.ts';
import { followPointer } from './menu-pointer.ts';

export interface MenuRequest {
  readonly items: readonly DrawnItem[];
  readonly point: Point;
  readonly look: Look;
}

let closeOpenMenu = () => {};

/** Gives the number of the chosen item, or null. It acts at once on what was pressed before it was there. */
export function showMenu(
  { items, point, look }: MenuRequest,
  typedAhead: readonly KeyboardEvent[] = [],
): Promise<number | null> {
  closeOpenMenu();
  return new Promise((settle) => {
    const { root, surface, closed, close } = openLayer({ look, styles, onKey: (press) => takeKey(press) });
    const choose = (choice: number | null) => {
      close();
      settle(choice);
    };
    const cancel = () => choose(null);
    closeOpenMenu = cancel;

    const levels = createMenuLevels(surface, items, point, choose);
    const pressKey = createMenuKeys(levels, () => root.activeElement, cancel);
    const takeKey = (press: KeyboardEvent) => {
      press.preventDefault();
      pressKey(press);
    };
    followPointer(surface, levels, cancel);
    addEventListener('blur', (event) => event.target === window && cancel(), { signal: closed });
    addEventListener('resize', cancel, { signal: closed });
    typedAhead.forEach(pressKey);
  });
}

/** Closes the menu that is open, if one is, as Escape would. */
export function closeMenu() {
  closeOpenMenu();
}

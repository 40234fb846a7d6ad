import type { DrawnItem, Point } from '../../drawing/drawn-menu.ts';
import type { Look } from '../../drawing/window-look.ts';
import { openLayer } from '../layer.ts';
import styles from './menu.css?inline';
import { createMenuLevels, type MenuLevels } from './menu-levels.ts';

interface MenuRequest {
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

/** What the keyboard does in a menu whose focused item is `current`. */
function createMenuKeys(levels: MenuLevels, current: () => Element | null, cancel: () => void) {
  const withItem = (act: (item: HTMLElement) => void) => () => {
    const item = current();
    if (item instanceof HTMLElement) act(item);
  };
  const list = () => levels.listAround(current());
  const choose = withItem((item) => levels.choose(item, true));
  const actions: Record<string, () => void> = {
    ArrowDown: () => list().focusNext(current(), 1),
    ArrowUp: () => list().focusNext(current(), -1),
    Home: () => list().focusEnd(1),
    End: () => list().focusEnd(-1),
    ArrowRight: withItem((item) => {
      if (item.ariaHasPopup) levels.choose(item, true);
    }),
    ArrowLeft: () => levels.leaveSubmenu(),
    Escape: () => {
      if (!levels.leaveSubmenu()) cancel();
    },
    Enter: choose,
    ' ': choose,
  };

  return (event: KeyboardEvent) => {
    const action = actions[event.key];
    if (action) {
      action();
    } else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey) {
      list().focusTyped(current(), event);
    }
  };
}

/** Long enough to pass over other items on the way into a submenu. */
const HOVER_OPENS_AFTER_MS = 130;

/** Items under the pointer get the focus and open their submenus; a press beside the menu cancels it. */
function followPointer(dialog: HTMLElement, levels: MenuLevels, cancel: () => void) {
  let waiting = 0;
  const itemUnder = (event: Event) =>
    event.target instanceof Element ? event.target.closest<HTMLElement>('[role^="menuitem"]') : null;
  let hovered: HTMLElement | null = null;

  dialog.addEventListener('pointermove', (event) => {
    const item = itemUnder(event);
    if (item === hovered) return;
    hovered = item;
    clearTimeout(waiting);
    if (!item) return;
    if (!item.ariaDisabled) item.focus({ preventScroll: true });
    waiting = window.setTimeout(() => levels.follow(item), HOVER_OPENS_AFTER_MS);
  });
  dialog.addEventListener('click', (event) => {
    const item = itemUnder(event);
    if (item) levels.choose(item, false);
  });
  dialog.addEventListener('mousedown', (event) => event.preventDefault());
  dialog.addEventListener('pointerdown', (event) => {
    if (event.target === dialog) cancel();
  });
  dialog.addEventListener('wheel', (event) => event.target === dialog && event.preventDefault(), { passive: false });
}

/*
 * Turns key presses into moves and choices in a menu. A key is looked up in a table of actions
 * first; a printable one without an entry goes to the search by typed letters. The focused item is
 * asked for anew at each press, so no position is kept here.
 */
import type { MenuLevels } from './menu-levels.ts';

/** What the keyboard does in a menu whose focused item is `current`. */
export function createMenuKeys(levels: MenuLevels, current: () => Element | null, cancel: () => void) {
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
      // Without this check the arrow would choose a plain item.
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
    // Space has an entry, so it chooses and never reaches the search.
    const action = actions[event.key];
    if (action) {
      action();
    } else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey) {
      list().focusTyped(current(), event);
    }
  };
}

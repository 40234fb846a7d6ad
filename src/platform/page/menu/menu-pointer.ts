import type { MenuLevels } from './menu-levels.ts';

/** Long enough to pass over other items on the way into a submenu. */
const HOVER_OPENS_AFTER_MS = 130;

/** Items under the pointer get the focus and open their submenus; a press beside the menu cancels it. */
export function followPointer(dialog: HTMLElement, levels: MenuLevels, cancel: () => void) {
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

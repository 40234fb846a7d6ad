/** What has the focus now; for an entry of a menu, which is about to go, the button that opened the menu. */
export function focusOrigin(): HTMLElement | null {
  let origin = document.activeElement;
  for (let menu = menuAround(origin); menu; menu = menuAround(origin)) {
    origin = document.getElementById(menu.getAttribute('aria-labelledby') ?? '');
  }
  return origin instanceof HTMLElement ? origin : null;
}

const menuAround = (element: Element | null) => element?.closest('[role="menu"]');

/** Whether something has taken the focus since the layer that had it went away. */
export function focusTaken(): boolean {
  return document.activeElement !== document.body;
}

/** Gives the focus to what has just appeared, unless the person is somewhere else that can still be seen. */
export function takeFreeFocus(element: HTMLElement | null): void {
  if (!focusTaken() || !document.activeElement?.checkVisibility({ visibilityProperty: true })) element?.focus();
}

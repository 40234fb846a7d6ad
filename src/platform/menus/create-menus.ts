/*
 * Keeps one application menu for the attached windows and gives a click and an accelerator press
 * the same effect: the item's role is carried out in that window, then its id goes to the
 * callback. Setting a menu replaces the key bindings of the attached windows. Opening it draws the
 * current items over the page and waits for the number of the chosen one. The menu, its callback
 * and the bindings are state shared within one createMenus call.
 */
import type { Application } from '../application/application.ts';
import type { DrawnItem } from '../drawing/drawn-menu.ts';
import type { Look } from '../drawing/window-look.ts';
import type { Dispose } from '../listeners.ts';
import type { EditingCommand } from '../page.ts';
import type { Window } from '../window.ts';
import { type Accelerator, isPressed, type KeyNames, readAccelerator } from './accelerator.ts';
import { EDITING_ACCELERATORS } from './create-editing-menu.ts';
import { closeMenu, drawMenu } from './draw-menu.ts';
import type { MenuChoice, MenuItem, MenuRole, Menus } from './menus.ts';

interface MenusDeps {
  readonly application: Pick<Application, 'quit'>;
  readonly keyNames: KeyNames;
  readonly look: Look;
}

export interface WindowMenus extends Menus {
  /** Binds the application menu's accelerators in a new window, also those of later menus. */
  attach(window: Window): void;
}

const isEditing = (role: MenuRole | undefined): role is EditingCommand =>
  role !== undefined && role in EDITING_ACCELERATORS;

export function createMenus({ application, keyNames, look }: MenusDeps): WindowMenus {
  // Holds what undoes each window's present binding, so that a new menu can replace it.
  const windows = new Map<Window, Dispose>();
  const menuOpenIn = new Set<Window>();
  let menu: readonly MenuItem[] = [];
  let tell: (choice: MenuChoice) => void = () => {};

  const act = (role: MenuRole, window: Window) => {
    if (isEditing(role)) return window.page.edit(role);
    // The Record type makes the compiler demand an entry for each role that isn't an editing
    // command.
    const actions: Record<Exclude<MenuRole, EditingCommand>, () => void> = {
      quit: () => application.quit(),
      minimise: () => window.minimise(),
      'full-screen': () => window.setFullScreen(!window.state.fullScreen),
      reload: () => window.page.reload(),
      'developer-tools': () => window.page.openDeveloperTools(),
    };
    actions[role]();
  };
  const choose = (item: MenuItem, window: Window, byAccelerator: boolean) => {
    if (item.role) act(item.role, window);
    if (item.id !== undefined) tell({ id: item.id, window, byAccelerator });
  };

  const bind = (window: Window): Dispose => {
    // Worked out once per binding: a later menu has no effect on these keys until the window is
    // bound again.
    const bound = boundItems(menu, keyNames);
    const stopSwallowing = window.page.swallowKeys(bound.map(({ accelerator }) => accelerator.combination));
    const stopListening = window.page.onKey((press) => {
      // A key held down repeats; acting on the first press alone keeps it from choosing the item
      // again and again.
      if (press.type !== 'down' || press.repeat) return;
      // Where two items share a combination, the first in menu order wins.
      const pressed = bound.find(({ accelerator }) => isPressed(accelerator.combination, press));
      if (pressed) choose(pressed.item, window, true);
    });
    return () => {
      stopSwallowing();
      stopListening();
    };
  };

  return {
    attach(window) {
      windows.set(window, bind(window));
      window.onClosed(() => windows.delete(window));
    },
    setApplicationMenu(items, onChoice) {
      // Must be set before the loop, because bind reads the menu. Setting a key that the Map
      // already has adds no further round to the loop.
      menu = items;
      tell = onChoice;
      for (const [window, unbind] of windows) {
        unbind();
        windows.set(window, bind(window));
      }
    },
    popUpApplicationMenu(window, point) {
      // Asked for again by the same key or button, it goes away.
      if (menuOpenIn.has(window)) return closeMenu(window.page);
      menuOpenIn.add(window);
      // Belongs to this opening alone, so a number still finds the item that was drawn if the menu
      // is replaced meanwhile.
      const choices: MenuItem[] = [];
      void drawMenu(window.page, drawnItems(menu, keyNames, choices), point, look).then((number) => {
        menuOpenIn.delete(window);
        // Number 0 is a real choice, hence ?? and not ||. Null becomes -1, which finds no item.
        const item = choices[number ?? -1];
        if (item) choose(item, window, false);
      });
    },
  };
}

/** The items whose keys are the menu's: editing keys are the field's, shown ones the page's. */
function boundItems(items: readonly MenuItem[], keyNames: KeyNames): { item: MenuItem; accelerator: Accelerator }[] {
  return items.flatMap((item) => {
    if (item.items) return boundItems(item.items, keyNames);
    // Hidden items pass, so their keys stay bound.
    if (!item.accelerator || item.acceleratorShownOnly || item.disabled || isEditing(item.role)) return [];
    return [{ item, accelerator: readAccelerator(item.accelerator, keyNames) }];
  });
}

/** Puts each item that can be chosen into `choices`, at its number. */
function drawnItems(items: readonly MenuItem[], keyNames: KeyNames, choices: MenuItem[]): DrawnItem[] {
  return items
    .filter((item) => !item.hidden)
    .map((item): DrawnItem => {
      const { kind = 'item', label = '', disabled = false, checked = false } = item;
      if (kind === 'separator') return { kind };
      if (kind === 'submenu') return { kind, label, disabled, items: drawnItems(item.items ?? [], keyNames, choices) };
      // An item's own accelerator goes before the usual one of its editing role.
      const accelerator = item.accelerator ?? (isEditing(item.role) ? EDITING_ACCELERATORS[item.role] : undefined);
      const keys = accelerator ? readAccelerator(accelerator, keyNames).written : '';
      // The index in `choices` is the number, counted through submenus: A, a submenu of B and C,
      // then D get 0, 1, 2 and 3.
      return { kind, number: choices.push(item) - 1, label, disabled, checked, keys };
    });
}

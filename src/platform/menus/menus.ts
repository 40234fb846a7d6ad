import type { EditingCommand } from '../page.ts';
import type { Window } from '../window.ts';

/** What the platform does by itself when the item is chosen. */
export type MenuRole = EditingCommand | 'quit' | 'minimise' | 'full-screen' | 'reload' | 'developer-tools';

export interface MenuItem {
  readonly kind?: 'item' | 'separator' | 'radio' | 'submenu';
  readonly id?: string;
  readonly label?: string;
  /** Such as "CommandOrControl+Shift+O". */
  readonly accelerator?: string;
  /** The accelerator is written in the menu, but the key is left to the page. */
  readonly acceleratorShownOnly?: boolean;
  readonly role?: MenuRole;
  readonly disabled?: boolean;
  /** Not drawn; its accelerator works. */
  readonly hidden?: boolean;
  readonly checked?: boolean;
  readonly items?: readonly MenuItem[];
}

export interface MenuChoice {
  readonly id: string;
  readonly window: Window | null;
  readonly byAccelerator: boolean;
}

export interface Menus {
  /** The menu of the whole program: binds its accelerators in every window. */
  setApplicationMenu(items: readonly MenuItem[], onChoice: (choice: MenuChoice) => void): void;
  /** Draws the application menu over the window's page; the point is in page pixels. */
  popUpApplicationMenu(window: Window, point: { x: number; y: number }): void;
}

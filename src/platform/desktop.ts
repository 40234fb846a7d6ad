import type { Application } from './application/application.ts';
import type { ChannelHub } from './channel-hub.ts';
import type { Dialogs } from './dialogs/dialogs.ts';
import type { Menus } from './menus/menus.ts';
import type { HiddenPageOptions, Page } from './page.ts';
import type { Clipboard } from './services/clipboard.ts';
import type { Display } from './services/display.ts';
import type { Notifications } from './services/notifications.ts';
import type { Opener } from './services/opener.ts';
import type { SecretStore } from './services/secrets.ts';
import type { Theme } from './services/system-theme.ts';
import type { Tray } from './services/tray.ts';
import type { WebPages } from './web/web-pages.ts';
import type { EmptyWindow, Window, WindowOptions } from './window.ts';

/** Everything that a program asks of the desktop it runs on. */
export interface Desktop {
  readonly application: Application;
  readonly channels: ChannelHub;
  readonly clipboard: Clipboard;
  readonly dialogs: Dialogs;
  readonly display: Display;
  readonly menus: Menus;
  readonly notifications: Notifications;
  readonly opener: Opener;
  readonly secrets: SecretStore;
  readonly theme: Theme;
  readonly tray: Tray;
  readonly webPages: WebPages;
  /**
   * Begins to bring up the next window with a page of this origin, still empty, for `openWindow` to take. That goes on
   * in another process; settles once it runs, and never fails.
   */
  prepareWindow(origin: string, window: EmptyWindow & { readonly zoomLevel: number }): Promise<void>;
  /** The handle is there at once; what is asked of it waits until the window exists. */
  openWindow(options: WindowOptions): Window;
  /** A page without a window, for printing. Close it with `destroy`. */
  openHiddenPage(options: HiddenPageOptions): Page;
}

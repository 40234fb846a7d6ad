import type { Application } from './application.ts';
import type { ChannelHub } from './channels.ts';
import type { Clipboard } from './clipboard.ts';
import type { Dialogs } from './dialogs.ts';
import type { Display } from './display.ts';
import type { Menus } from './menus.ts';
import type { Notifications } from './notifications.ts';
import type { Opener } from './opener.ts';
import type { Page, PageOptions } from './page.ts';
import type { SecretStore } from './secrets.ts';
import type { Theme } from './theme.ts';
import type { Tray } from './tray.ts';
import type { Updater } from './updater.ts';
import type { Window, WindowOptions } from './window.ts';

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
  readonly updater: Updater;
  /** The handle is there at once; what is asked of it waits until the window exists. */
  openWindow(options: WindowOptions): Window;
  /** A page without a window, for printing. Close it with `destroy`. */
  openHiddenPage(options: PageOptions): Page;
}

/** Ends what the call that returned it has begun. */
export type Dispose = () => void;

/** Given to listeners that may stop what is about to happen. */
export interface Preventable {
  prevent(): void;
}

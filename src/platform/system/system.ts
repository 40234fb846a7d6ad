import type { FileFilter } from '../dialogs/dialogs.ts';
import type { Dispose } from '../listeners.ts';
import type { KeyNames } from '../menus/accelerator.ts';
import type { Clipboard } from '../services/clipboard.ts';
import type { ShowNotification } from '../services/notifications.ts';
import type { ProxySettings } from './proxy-settings.ts';

/** What differs from one operating system to the next. */
export interface System {
  readonly keyNames: KeyNames;
  /** Hands a web or mail address, or a file, to the program that the person has chosen for it. */
  open(target: string): Promise<void>;
  /** Shows what is in the folder, in the file manager. */
  showFolder(folder: string): Promise<void>;
  /** Shows the file or folder among its neighbours, in the file manager. */
  showInFolder(path: string): Promise<void>;
  /** Tells whether the system prefers dark windows: soon after the call, then at each change. */
  watchDarkness(listener: (dark: boolean) => void): Dispose;
  /** The main display without panels and docks, in page pixels; null where the system doesn't say. */
  workArea(): Promise<{ width: number; height: number } | null>;
  readonly showFileDialog: ShowFileDialog;
  /** Fails where nobody shows it; null where Chromium's notifications are the system's own. */
  readonly showNotification: ShowNotification | null;
  /** For when no page has the focus. Calls fail where the system has no program for it. */
  readonly clipboard: Clipboard;
  /** What the person has set in the system's own settings. Fails where they can't be read. */
  proxySettings(): Promise<ProxySettings>;
}

export interface FileDialogRequest {
  readonly title: string;
  readonly pick: 'file' | 'files' | 'folder' | 'folders' | 'save';
  readonly filters: readonly FileFilter[];
  /** Where the dialog begins. */
  readonly folder: string;
  /** Proposed for the saved file. */
  readonly name: string;
}

/** Null when the person cancels; fails where the system can't show the dialog. Asks before it names an existing file. */
export type ShowFileDialog = (request: FileDialogRequest) => Promise<string[] | null>;

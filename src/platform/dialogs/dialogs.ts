import type { Window } from '../window.ts';

export interface DialogInWindow {
  readonly window?: Window;
  /**
   * It comes by itself, and the person may be writing something else: it waits until they pause, and what they write on
   * doesn't answer it.
   */
  readonly unexpected?: boolean;
}

export interface MessageBox extends DialogInWindow {
  readonly kind: 'info' | 'warning' | 'error' | 'question';
  readonly title: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
  /** Index of the button that Enter presses; the first when absent. */
  readonly defaultButton?: number;
  /** Index answered when the box is closed without a choice; the last when absent. */
  readonly cancelButton?: number;
  readonly checkbox?: { readonly label: string; readonly onAnswer: (checked: boolean) => void };
  /** Closes the box as if the person had. */
  readonly signal?: AbortSignal;
}

export interface FileFilter {
  readonly name: string;
  /** Without the dot; "*" for all files. */
  readonly extensions: readonly string[];
}

export interface OpenDialog extends DialogInWindow {
  readonly title: string;
  readonly pick: 'file' | 'files' | 'folder' | 'folders';
  readonly filters?: readonly FileFilter[];
  readonly startIn?: string;
}

export interface SaveDialog extends DialogInWindow {
  readonly title: string;
  /** Path or bare name. */
  readonly proposed: string;
  readonly filters?: readonly FileFilter[];
}

/** All of them work before any window is open. */
export interface Dialogs {
  /** The index of the chosen button. */
  message(box: MessageBox): Promise<number>;
  /** Null when the person cancels. */
  open(dialog: OpenDialog): Promise<string[] | null>;
  /** Asks before an existing file is named; null when the person cancels. */
  save(dialog: SaveDialog): Promise<string | null>;
}

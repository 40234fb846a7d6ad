import type { FileFilter } from '../dialogs/dialogs.ts';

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

import type { FileFilter } from '../dialogs/dialogs.ts';

/** What the file browser says, in the program's language. */
export interface FileBrowserTexts {
  /** The tag of that language, by which dates and sizes are written. */
  readonly language: string;
  readonly open: string;
  readonly choose: string;
  readonly save: string;
  readonly replace: string;
  readonly cancel: string;
  /** Labels of the fields. */
  readonly name: string;
  readonly fileType: string;
  readonly newFolder: string;
  readonly create: string;
  readonly emptyFolder: string;
  /** Where folders are picked, files aren't listed. */
  readonly noSubfolders: string;
  readonly notFound: string;
  readonly unreadable: string;
  /** "{name}" stands for the file's name. */
  readonly replaceQuestion: string;
}

export interface FileBrowserRequest {
  readonly title: string;
  readonly pick: 'file' | 'files' | 'folder' | 'folders' | 'save';
  readonly filters: readonly FileFilter[];
  readonly proposedName: string;
  /** As in `DrawnMessageBox`. */
  readonly unexpected: boolean;
  readonly texts: FileBrowserTexts;
}

export interface FolderEntry {
  readonly name: string;
  readonly isFolder: boolean;
  readonly size: number;
  /** In milliseconds since 1970. */
  readonly modified: number;
}

export interface ShownFolder {
  /** From the root to the folder itself. */
  readonly trail: readonly { readonly name: string; readonly path: string }[];
  readonly entries: readonly FolderEntry[];
}

/** What the person wants next. The page knows no paths: it names what it was shown, or what was typed. */
export type FileBrowserWish =
  | { readonly kind: 'cancel' }
  | { readonly kind: 'go'; readonly folder: string }
  | { readonly kind: 'make-folder'; readonly name: string }
  | { readonly kind: 'accept'; readonly names: readonly string[]; readonly extension: string };

/** A file browser in a page: it shows what it is given and tells what the person wishes; others look and decide. */
export interface OpenFileBrowser {
  nextWish(): Promise<FileBrowserWish>;
  show(folder: ShownFolder): void;
  complain(text: string): void;
  confirmReplacing(name: string): Promise<boolean>;
  close(): void;
}

import type { RefObject } from 'react';
import { type ChosenFile, pickedFiles } from '../bundles/chosen-files.ts';

interface FilePickerProps {
  /** Opened by its `click`. */
  readonly ref: RefObject<HTMLInputElement | null>;
  /** A whole folder in place of files. */
  readonly folder?: boolean;
  readonly multiple?: boolean;
  readonly accept?: string;
  readonly onPick: (files: readonly ChosenFile[]) => void;
}

/** The system's window in which files are chosen; on the screen it is nothing. */
export function FilePicker({ ref, folder = false, multiple, accept, onPick }: FilePickerProps) {
  return (
    <input
      ref={ref}
      type="file"
      hidden
      webkitdirectory={folder ? '' : undefined}
      multiple={multiple}
      accept={accept}
      onChange={({ target }) => {
        const files = pickedFiles(target.files ?? []);
        // The same choice can be made again.
        target.value = '';
        if (files.length > 0) onPick(files);
      }}
    />
  );
}

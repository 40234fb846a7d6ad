import type { ComponentProps } from 'react';

interface FilePickerProps extends Pick<ComponentProps<'input'>, 'ref' | 'multiple' | 'accept' | 'aria-label'> {
  /** A whole folder in place of files. */
  readonly folder?: boolean;
  /** At least one. */
  readonly onPick: (files: readonly File[]) => void;
}

/** The system's window in which files are chosen, opened by its `click`; on the screen it is nothing. */
export function FilePicker({ folder = false, onPick, ...props }: FilePickerProps) {
  return (
    <input
      type="file"
      hidden
      webkitdirectory={folder ? '' : undefined}
      onChange={({ target }) => {
        const files = Array.from(target.files ?? []);
        // The same choice can be made again.
        target.value = '';
        if (files.length > 0) onPick(files);
      }}
      {...props}
    />
  );
}

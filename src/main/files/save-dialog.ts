import { join } from 'node:path';
import type { Desktop } from '../../platform/desktop.ts';
import type { FileFilter } from '../../platform/dialogs/dialogs.ts';
import type { Window } from '../../platform/window.ts';

export interface SaveQuestion {
  readonly title: string;
  /** Proposed in the person's downloads folder. */
  readonly name: string;
  readonly filter: FileFilter;
}

interface SaveDialogDeps {
  readonly desktop: Pick<Desktop, 'application' | 'dialogs'>;
  window(): Window | null;
}

/** Asks where to save a file; the answer is null when the person thinks better of it. */
export function createSaveDialog({ desktop, window }: SaveDialogDeps) {
  return ({ title, name, filter }: SaveQuestion): Promise<string | null> => {
    const owner = window();
    const proposed = join(desktop.application.paths.downloads, name);
    return desktop.dialogs.save({ title, proposed, filters: [filter], ...(owner && { window: owner }) });
  };
}

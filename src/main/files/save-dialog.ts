import { join } from 'node:path';
import type { Desktop } from '../../platform/desktop.ts';
import type { FileFilter } from '../../platform/dialogs/dialogs.ts';
import type { Window } from '../../platform/window.ts';
import type { SaveOutcome } from '../../shared/file-dialog-outcomes.ts';
import { fileTrouble } from '../data-folder/file-trouble.ts';
import { faultKind, type LogFields, type Logger } from '../log/logger.ts';
import { saveFile } from './save-file.ts';

interface SaveQuestion {
  readonly title: string;
  /** Proposed in the person's downloads folder. */
  readonly name: string;
  readonly filter: FileFilter;
  /** What the log says when it fails. */
  readonly failure: string;
  /** What it says besides. */
  readonly faultFields?: (error: unknown) => LogFields;
  /** What the person reads of a fault that the file has no part in. */
  readonly trouble?: (error: unknown) => string | undefined;
}

type Saved = Extract<SaveOutcome, { state: 'saved' }>;
type NotSaved = Exclude<SaveOutcome, Saved>;
/** Stopped before the file is whole, it leaves none and fails. */
type WriteChosen = (contents: Iterable<string> | Uint8Array, stopped?: AbortSignal) => Promise<Saved>;

/** Asks the person for a file; `make` then finds what goes into it, or answers that there is nothing to write. */
export type AskAndSave = <Outcome>(
  question: SaveQuestion,
  make: (write: WriteChosen) => Promise<Outcome>,
) => Promise<Outcome | NotSaved>;

interface SaveDialogDeps {
  readonly desktop: Pick<Desktop, 'application' | 'dialogs'>;
  readonly logger: Logger;
  /** The dialog belongs to it while it exists. */
  window(): Window | null;
}

export function createSaveDialog({ desktop, logger, window }: SaveDialogDeps): AskAndSave {
  return async ({ title, name, filter, failure, faultFields = faultKind, trouble }, make) => {
    try {
      const proposed = join(desktop.application.paths.downloads, name);
      const owner = window();
      const path = await desktop.dialogs.save({ title, proposed, filters: [filter], ...(owner && { window: owner }) });
      if (!path) return { state: 'cancelled' };
      return await make(async (contents, stopped) => {
        await saveFile(path, contents, stopped);
        return { state: 'saved', path };
      });
    } catch (error) {
      logger.error(failure, faultFields(error));
      return { state: 'failed', reason: fileTrouble(error) ?? trouble?.(error) };
    }
  };
}

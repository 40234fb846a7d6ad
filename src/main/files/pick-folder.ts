/*
 * Gets a folder path from the desktop's dialog or, in a build that isn't packaged, from
 * environment variables that answer in its place. A staged answer is returned before the dialog is
 * opened. Failures of the dialog and of the staged file come back as `unavailable` with a detail
 * instead of being thrown.
 */
import type { Desktop } from '../../platform/desktop.ts';
import type { Window } from '../../platform/window.ts';
import type { FolderPick } from '../../shared/file-dialog-outcomes.ts';
import { messageOf } from '../../shared/message-of.ts';
import { readIfPresent } from '../data-folder/read-if-present.ts';
import type { Logger } from '../log/logger.ts';

interface PickFolderDeps {
  readonly desktop: Pick<Desktop, 'application' | 'dialogs'>;
  readonly logger: Logger;
  /** The dialog belongs to it. */
  readonly window: Window | null;
}

/** Asks the person for a folder. */
export async function pickFolder({ desktop, logger, window }: PickFolderDeps): Promise<FolderPick> {
  const staged = stagedFolderPick(process.env, desktop.application.packaged);
  if (staged) return staged;
  try {
    const chosen = await desktop.dialogs.open({
      title: 'Рабочая папка чата',
      pick: 'folder',
      ...(window && { window }),
    });
    return chosen?.[0] ? { kind: 'picked', path: chosen[0] } : { kind: 'cancelled' };
  } catch (error) {
    const detail = messageOf(error);
    logger.error(`Folder dialog is unavailable in this environment: ${detail}`);
    return { kind: 'unavailable', detail };
  }
}

/** A choice made in advance, for scripts that drive a development build; null lets the person choose. */
function stagedFolderPick(env: NodeJS.ProcessEnv, packaged: boolean): FolderPick | null {
  if (packaged) return null;
  const { ORVANTA_STAND_FOLDER_PICK_FILE: file, ORVANTA_STAND_FOLDER_PICK: folder } = env;
  try {
    // The file takes precedence over the variable that holds a path. It is read at each call, so a
    // script can change the answer while the program runs.
    const text = file ? readIfPresent(file) : null;
    if (text !== null) return folderPickFromFile(text);
  } catch (error) {
    return { kind: 'unavailable', detail: `Stand folder pick file ${file} is unreadable: ${messageOf(error)}` };
  }
  return folder ? { kind: 'picked', path: folder } : null;
}

/**
 * The first line that isn't blank is the path, trimmed. A file with blank lines only plays a
 * cancelled dialog.
 */
function folderPickFromFile(text: string): FolderPick {
  const path = text
    .split('\n')
    .map((line) => line.trim())
    .find(Boolean);
  return path ? { kind: 'picked', path } : { kind: 'cancelled' };
}

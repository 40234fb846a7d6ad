/*
 * Loads the release notes of a folder: it lists the names, reads and parses the files in parallel,
 * drops the failures and sorts the rest. A failing file costs only itself and a warning; a failing
 * folder gives an empty list.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { compareVersions } from '../../shared/compare-versions.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { ReleaseNote } from '../../shared/release-note.ts';
import type { Logger } from '../log/logger.ts';
import { parseReleaseNote } from './parse-release-note.ts';

/** Below the program's resources. */
export const RELEASE_NOTES_FOLDER = 'release-notes';

const NOTE_SUFFIX = '.app.md';
const TRIAL_BUILD = '-rc.';

/** What changed from release to release, the newest first. Notes that can't be read are left out. */
export async function readReleaseHistory(
  directory: string,
  logger: Logger,
  packaged: boolean,
): Promise<readonly ReleaseNote[]> {
  const names = await noteNames(directory, logger, packaged);
  const notes = await Promise.all(names.map((name) => readNote(directory, name, logger)));
  // The swapped arguments put the highest first, by number: 1.10.0 comes before 1.9.0. A pair that
  // can't be compared counts as equal.
  return notes.filter((note) => note !== null).sort((a, b) => compareVersions(b.version, a.version) ?? 0);
}

async function noteNames(directory: string, logger: Logger, packaged: boolean): Promise<string[]> {
  try {
    const names = await readdir(directory);
    // Trial notes are passed over by name, so 1.11.0-rc.1.app.md is never opened and causes no
    // warning.
    return names.filter((name) => name.endsWith(NOTE_SUFFIX) && !name.includes(TRIAL_BUILD));
  } catch (error) {
    // A missing folder is worth a warning only in a packaged program; other failures are logged
    // either way.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      logger.warn('Release notes folder could not be read', { error: messageOf(error) });
    } else if (packaged) {
      logger.warn('Release notes folder is missing from the packaged app', { folder: directory });
    }
    return [];
  }
}

async function readNote(directory: string, file: string, logger: Logger): Promise<ReleaseNote | null> {
  let text: string;
  try {
    text = await readFile(join(directory, file), 'utf8');
  } catch (error) {
    logger.warn('Release note could not be read', { file, error: messageOf(error) });
    return null;
  }
  const note = parseReleaseNote(text);
  if (!note) {
    logger.warn('Release note could not be parsed', { file });
    return null;
  }
  // A note that says 1.2.1 inside 1.2.0.app.md is dropped. As names are unique in a folder, no two
  // notes can claim the same version.
  if (note.version + NOTE_SUFFIX !== file) {
    logger.warn('Release note version differs from its file name', { file, version: note.version });
    return null;
  }
  return note;
}

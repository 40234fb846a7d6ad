import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { writeFileAtomic } from './private-files.ts';
import { readIfPresent } from './read-if-present.ts';

/** Tells this installation from the person's others. */
export const DEVICE_ID_FILE_NAME = 'device-id';

/** With less, nothing that the program does would last. */
const NEEDED_BYTES = 1024 * 1024;

/** Fails when nothing can be kept in the folder, or one of these files can't be read. */
export function checkDataFolder(folder: string, fileNames: readonly string[]): void {
  for (const name of fileNames) readIfPresent(join(folder, name));
  const trial = join(folder, 'write-trial');
  writeFileAtomic(trial, Buffer.alloc(NEEDED_BYTES));
  rmSync(trial);
}

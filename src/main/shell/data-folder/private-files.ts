/*
 * Creates folders and files that only their owner may open, and replaces a file in one step.
 */
import { chmodSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';

const PRIVATE_DIRECTORY_MODE = 0o700;
const PRIVATE_FILE_MODE = 0o600;
const TEMP_SUFFIX = '.tmp';

export function makePrivateDirectory(path: string): void {
  mkdirSync(path, { recursive: true, mode: PRIVATE_DIRECTORY_MODE });
  // The mode given to mkdir doesn't apply to a folder that already exists, so it is set again.
  chmodSync(path, PRIVATE_DIRECTORY_MODE);
}

/** Readers see the old content or the new, never a part. */
export function writeFileAtomic(path: string, contents: string | Uint8Array): void {
  const temporary = path + TEMP_SUFFIX;
  try {
    // A leftover from an interrupted write would make the 'wx' flag below fail.
    rmSync(temporary, { force: true });
    writeFileSync(temporary, contents, { mode: PRIVATE_FILE_MODE, flag: 'wx' });
    renameSync(temporary, path);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

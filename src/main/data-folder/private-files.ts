import { chmodSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { chmod, mkdir, open, rename, rm, writeFile } from 'node:fs/promises';
import { createLanes } from '../../shared/lanes.ts';
import { checkReplaceable } from './read-if-present.ts';

const PRIVATE_DIRECTORY_MODE = 0o700;
const PRIVATE_FILE_MODE = 0o600;
const TEMP_SUFFIX = '.tmp';

type Contents = string | Uint8Array;

export function makePrivateDirectory(path: string): void {
  mkdirSync(path, { recursive: true, mode: PRIVATE_DIRECTORY_MODE });
  chmodSync(path, PRIVATE_DIRECTORY_MODE);
}

export async function makePrivateDirectoryAsync(path: string): Promise<void> {
  await mkdir(path, { recursive: true, mode: PRIVATE_DIRECTORY_MODE });
  await chmod(path, PRIVATE_DIRECTORY_MODE);
}

/** The mode is narrowed first: what is written is at no moment open to others. */
export async function writePrivateFileAsync(path: string, contents: Contents): Promise<void> {
  const file = await open(path, 'w', PRIVATE_FILE_MODE);
  try {
    await file.chmod(PRIVATE_FILE_MODE);
    await file.writeFile(contents);
  } finally {
    await file.close();
  }
}

/**
 * Readers see the old content or the new, never a part, also after a power cut. Without the flush, which may hold the process
 * up on a slow disk, only a power cut costs anything.
 */
export function writeFileAtomic(path: string, contents: Contents, { flush = true } = {}): void {
  checkReplaceable(path);
  const temporary = path + TEMP_SUFFIX;
  try {
    rmSync(temporary, { force: true });
    writeFileSync(temporary, contents, { mode: PRIVATE_FILE_MODE, flag: 'wx', flush });
    renameSync(temporary, path);
  } catch (error) {
    removeQuietly(temporary);
    throw error;
  }
}

const inLane = createLanes();

/** Writes of one path wait for each other: they share the file beside it. */
export function writeFileAtomicAsync(path: string, contents: Contents): Promise<void> {
  return inLane(path, () => replaceFile(path, contents));
}

async function replaceFile(path: string, contents: Contents): Promise<void> {
  checkReplaceable(path);
  const temporary = path + TEMP_SUFFIX;
  try {
    await rm(temporary, { force: true });
    await writeFile(temporary, contents, { mode: PRIVATE_FILE_MODE, flag: 'wx', flush: true });
    await rename(temporary, path);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
}

function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // The failure that led here is the one to tell; the next write removes the file.
  }
}

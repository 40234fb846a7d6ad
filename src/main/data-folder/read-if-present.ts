import { readFileSync } from 'node:fs';
import { basename } from 'node:path';

const ABSENT: ReadonlySet<string | undefined> = new Set(['ENOENT', 'ENOTDIR']);
const TRIES = 3;
const PAUSE_MS = 10;

/** Files with contents that nobody here knows, and why: to replace one would end them. */
const unread = new Map<string, unknown>();

/** The file's text, or null when there is no such file. One that can't be read takes no new contents until it could be. */
export function readIfPresent(path: string): string | null {
  try {
    const bytes = readBytesIfPresent(path);
    unread.delete(path);
    // The decoder leaves out the mark that some editors put before the text.
    return bytes && new TextDecoder().decode(bytes);
  } catch (error) {
    keepFromReplacing(path, error);
    throw error;
  }
}

export function readBytesIfPresent(path: string): Buffer | null {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return readFileSync(path);
    } catch (error) {
      if (ABSENT.has((error as NodeJS.ErrnoException).code)) return null;
      // Of a folder, no fault tells where it is.
      if (attempt === TRIES) throw Object.assign(error as Error, { path });
      // Many a fault passes at once: a virus scanner looks at the file, or too many others are open.
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
    }
  }
}

export function keepFromReplacing(path: string, cause: unknown): void {
  unread.set(path, cause);
}

/** Fails when a file stands there that could neither be read nor set aside. */
export function checkReplaceable(path: string): void {
  if (!unread.has(path)) return;
  throw new Error(`${basename(path)} could not be read, so it is not replaced`, { cause: unread.get(path) });
}

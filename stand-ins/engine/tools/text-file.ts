import { randomBytes } from 'node:crypto';
import { constants } from 'node:fs';
import { access, chmod, mkdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { strictUtf8 } from '../../../src/contract/utf8.ts';
import { createLanes } from '../../../src/shared/lanes.ts';
import type { Place } from './place.ts';

const MAX_FILE_BYTES = 50 * 1024 * 1024;

export async function readBytes({ path, name }: Place): Promise<Buffer> {
  try {
    const file = await stat(path);
    // Some of these never end.
    if (!file.isFile() && !file.isDirectory()) throw new Error(`${name} is no ordinary file, so it can't be read.`);
    if (file.size > MAX_FILE_BYTES) throw new Error(`${name} is too large to read. Search it with grep instead.`);
    return await readFile(path);
  } catch (error) {
    throw fileFault(name, error);
  }
}

export function asText(bytes: Buffer, name: string): string {
  try {
    const text = strictUtf8.decode(bytes);
    if (!text.includes('\0')) return text;
  } catch {
    // Said below.
  }
  throw new Error(`${name} is no text in UTF-8, so it can't be read or edited as one. Tell the person.`);
}

/** Written beside and moved into place: nobody's document is lost halfway. */
export async function saveText({ path, name }: Place, text: string): Promise<void> {
  const draft = join(dirname(path), `.${randomBytes(8).toString('hex')}.tmp`);
  try {
    const before = await stat(path).catch(() => null);
    if (before && !before.isFile()) throw new Error(`${name} is a folder or a device. Name a file.`);
    // The move would get past a file's own protection.
    if (before) await access(path, constants.W_OK);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(draft, text, before ? { mode: before.mode } : {});
    // The umask may have taken rights from the draft that the file had.
    if (before) await chmod(draft, before.mode);
    await rename(draft, path);
  } catch (error) {
    await rm(draft, { force: true }).catch(() => {});
    throw fileFault(name, error);
  }
}

const inLane = createLanes();

/** The calls of one step run side by side, and none may undo what another has just written to the same file. */
export function inTurn<Value>({ path }: Place, change: () => Promise<Value>): Promise<Value> {
  return inLane(path, change);
}

const NO_FOLDER = 'leads to a file where a folder is needed. Look for the right path with list or glob.';

const ADVICE: Readonly<Record<string, string>> = {
  ENOENT: 'does not exist. Look for the right path with list or glob.',
  ENOTDIR: NO_FOLDER,
  EEXIST: NO_FOLDER,
  EISDIR: 'is a folder. See what it holds with list.',
  EACCES: "can't be opened: permission denied. Tell the person; only they can change that.",
  EPERM: "can't be opened: permission denied. Tell the person; only they can change that.",
  EROFS: "can't be changed: permission denied on a read-only disk. Write to another folder.",
  ENAMETOOLONG: 'has too long a name. Choose a shorter one.',
  ENOSPC: "can't be written: the disk is full. Tell the person.",
};

/** What the file system refused, in words that the model can act on. */
export function fileFault(name: string, error: unknown): unknown {
  const advice = error instanceof Error && 'code' in error ? ADVICE[String(error.code)] : undefined;
  return advice ? new Error(`${name} ${advice}`, { cause: error }) : error;
}

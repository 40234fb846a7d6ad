import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { FILE_ID_PATTERN } from '../../contract/file-id.ts';
import { makePrivateDirectoryAsync, writeFileAtomicAsync } from '../data-folder/private-files.ts';

/** Copies of library files on this computer. People go on working in them, perhaps for days. */
export interface LibraryCopies {
  /** Brings the server's version. A copy that was changed stays as it is, and gets that version beside it. */
  place(fileId: string, name: string, bytes: Uint8Array): Promise<{ readonly path: string; readonly changed: boolean }>;
  /** The server has these contents: a copy that holds them holds nothing new. */
  noteStored(fileId: string, bytes: Uint8Array): Promise<void>;
  /** Null when none was changed. What else the person has put beside a copy isn't one. */
  changedCopy(fileId: string): Promise<string | null>;
}

const UNUSED_AFTER_MS = 30 * 24 * 3600_000;
/** Office programs mark beside a file that they have it open. */
const OF_OTHER_PROGRAMS = /^(?:\.|~\$)/;

export function createLibraryCopies(root: string): LibraryCopies {
  /** An empty file for all contents that the server is known to have, and for each name of a copy, by file and hash. */
  const storedFolder = join(root, 'stored');
  const folderOf = (fileId: string) => join(root, fileId);
  const markOf = async (fileId: string, bytes: Uint8Array, kind: 'name-' | '' = '') => {
    const hash = await crypto.subtle.digest('SHA-256', new Uint8Array(bytes));
    return join(storedFolder, `${fileId}-${kind}${Buffer.from(hash).toString('hex')}`);
  };
  const nameMarkOf = (fileId: string, name: string) => markOf(fileId, Buffer.from(name), 'name-');
  const fileOf = (mark: string) => mark.slice(0, mark.indexOf('-'));
  const isStored = async (fileId: string, bytes: Uint8Array) =>
    (await ifThere(stat(await markOf(fileId, bytes)))) !== null;

  const noteStored = async (fileId: string, bytes: Uint8Array) => {
    await makePrivateDirectoryAsync(storedFolder);
    await writeFileAtomicAsync(await markOf(fileId, bytes), '');
  };

  const changedFiles = async (fileId: string) => {
    const folder = folderOf(fileId);
    const changed: string[] = [];
    for (const name of (await ifThere(readdir(folder))) ?? []) {
      if (!OF_OTHER_PROGRAMS.test(name) && !(await isStored(fileId, await readFile(join(folder, name))))) {
        changed.push(name);
      }
    }
    return changed;
  };
  const changedCopy = async (fileId: string) => {
    const names = await changedFiles(fileId);
    if (names.length === 0) return null;
    const marks = new Set(await ifThere(readdir(storedFolder)));
    // Of copies that an earlier version has made no names are known.
    const areNamed = [...marks].some((mark) => mark.startsWith(`${fileId}-name-`));
    for (const name of names) {
      if (!areNamed || marks.has(basename(await nameMarkOf(fileId, name)))) return join(folderOf(fileId), name);
    }
    return null;
  };

  const removeUnused = async () => {
    for (const fileId of (await readdir(root)).filter((name) => FILE_ID_PATTERN.test(name))) {
      const { mtimeMs } = await stat(folderOf(fileId));
      if (Date.now() - mtimeMs < UNUSED_AFTER_MS || (await changedFiles(fileId)).length > 0) continue;
      await rm(folderOf(fileId), { recursive: true });
    }
    const left = new Set(await readdir(root));
    for (const mark of await readdir(storedFolder)) {
      if (!left.has(fileOf(mark))) await rm(join(storedFolder, mark));
    }
  };
  let tidied: Promise<void> | null = null;

  return {
    noteStored,
    async place(fileId, name, bytes) {
      // What can't be removed now goes at another start.
      tidied ??= removeUnused().catch(() => {});
      await tidied;
      const folder = folderOf(fileId);
      await makePrivateDirectoryAsync(folder);
      await noteStored(fileId, bytes);

      let changed: string | null = null;
      for (let others = 0; ; others += 1) {
        const given = others === 0 ? name : nameBeside(name, others);
        const path = join(folder, given);
        await writeFileAtomicAsync(await nameMarkOf(fileId, given), '');
        const earlier = await ifThere(readFile(path));
        if (earlier === null || (await isStored(fileId, earlier))) {
          if (!earlier?.equals(bytes)) await writeFileAtomicAsync(path, bytes);
          return { path: changed ?? path, changed: changed !== null };
        }
        changed ??= path;
      }
    },
    changedCopy,
  };
}

/** Told apart at its beginning: lists cut long names at their end. */
const nameBeside = (name: string, others: number) => `С сервера${others === 1 ? '' : ` ${others}`} — ${name}`;

async function ifThere<Value>(reading: Promise<Value>): Promise<Value | null> {
  try {
    return await reading;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}

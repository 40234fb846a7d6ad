import { readdir, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { FolderEntry, ShownFolder } from '../drawing/file-browser.ts';

/** Folders first, each kind by name. Hidden files stay hidden: whoever needs one types its name. */
export async function readFolder(path: string, language: string): Promise<ShownFolder> {
  const names = (await readdir(path)).filter((name) => !name.startsWith('.'));
  const entries = await Promise.all(names.map((name) => readEntry(path, name)));
  const { compare } = new Intl.Collator(language, { numeric: true });
  return {
    trail: trailTo(path),
    entries: entries
      .filter((entry) => entry !== null)
      .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || compare(a.name, b.name)),
  };
}

/** Null for what has just gone or leads nowhere. */
async function readEntry(folder: string, name: string): Promise<FolderEntry | null> {
  const found = await stat(join(folder, name)).catch(() => null);
  return found && { name, isFolder: found.isDirectory(), size: found.size, modified: found.mtimeMs };
}

function trailTo(path: string): ShownFolder['trail'] {
  const parent = dirname(path);
  const step = { name: basename(path) || path, path };
  return parent === path ? [step] : [...trailTo(parent), step];
}

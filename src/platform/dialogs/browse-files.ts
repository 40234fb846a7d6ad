/*
 * Runs a file browser from the side that can read the disk. A loop takes one wish at a time from
 * the drawn browser and answers it by showing a folder, complaining, or ending with the chosen
 * paths, or with null on cancel. The folder last read successfully is kept between wishes, and the
 * names that the page sends are resolved against it.
 */
import { mkdir, readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import type {
  FileBrowserRequest,
  FileBrowserWish,
  FolderEntry,
  OpenFileBrowser,
  ShownFolder,
} from '../drawing/file-browser.ts';
import type { DrawnDialog } from './drawn-dialog.ts';

type AcceptedNames = Extract<FileBrowserWish, { kind: 'accept' }>;

/** Lets the person walk through folders from `start` on until they choose or cancel. */
export async function browseFiles(
  browser: DrawnDialog<OpenFileBrowser>,
  { pick, texts }: Pick<FileBrowserRequest, 'pick' | 'texts'>,
  start: string,
): Promise<string[] | null> {
  let folder = start;
  const go = async (target: string) => {
    // Read first, move after: when the target can't be read, `folder` stays as it was, and typed
    // names still resolve against what the person sees.
    const shown = await readFolder(target, texts.language).catch(() => null);
    if (!shown) return browser.call('complain', texts.unreadable);
    folder = target;
    await browser.call('show', shown);
  };
  // Null here means that browsing goes on, not that the person cancelled.
  const accept = async ({ names, extension }: AcceptedNames): Promise<string[] | null> => {
    // No names means the shown folder itself, through ".". With /work shown, a.md becomes
    // /work/a.md, ~/a.md starts at the home folder, and ~a stays an ordinary name.
    const paths = (names.length > 0 ? names : ['.']).map((name) =>
      resolve(folder, name.replace(/^~(?=$|\/)/, homedir())),
    );
    const kinds = await Promise.all(paths.map(kindOf));
    if (pick === 'folder' || pick === 'folders') {
      if (kinds.every((kind) => kind === 'folder')) return paths;
    } else if (paths.length === 1 && kinds[0] === 'folder') {
      await go(paths[0]!);
      return null;
    } else if (pick === 'save') {
      // The name was first looked up as typed, so that an existing folder is entered instead. With
      // the extension added it is another path, which mayWrite looks up again: notes may be free
      // while notes.md isn't.
      const file = withExtension(paths[0]!, extension);
      if ((await kindOf(dirname(file))) === 'folder') return (await mayWrite(file)) ? [file] : null;
    } else if (kinds.every((kind) => kind === 'file')) return paths;
    await browser.call('complain', texts.notFound);
    return null;
  };
  const mayWrite = async (file: string) => {
    const kind = await kindOf(file);
    if (kind === 'folder') await go(file);
    return kind === null || (kind === 'file' && browser.call('confirmReplacing', basename(file)));
  };

  await go(await nearestFolder(start));
  for (;;) {
    const wish = await browser.call('nextWish');
    if (wish.kind === 'cancel') return null;
    if (wish.kind === 'go') await go(resolve(folder, wish.folder));
    if (wish.kind === 'make-folder') {
      const made = resolve(folder, wish.name);
      // A failure may be dropped here, since `go` then can't read the folder and complains.
      await mkdir(made, { recursive: true }).catch(() => {});
      await go(made);
    }
    if (wish.kind === 'accept') {
      const chosen = await accept(wish);
      if (chosen) return chosen;
    }
  }
}

/** The folder itself, or the first above it that can be looked into. */
async function nearestFolder(path: string): Promise<string> {
  const parent = dirname(path);
  // The root is its own parent; it is returned unread, which ends the climb.
  if (parent === path) return path;
  return readdir(path).then(
    () => path,
    () => nearestFolder(parent),
  );
}

async function kindOf(path: string): Promise<'file' | 'folder' | null> {
  // Links are followed, so one that leads nowhere gives null, like a missing path.
  const found = await stat(path).catch(() => null);
  return found && (found.isDirectory() ? 'folder' : 'file');
}

/** A number after a dot, as in "Version 2.0", is no extension. */
function withExtension(path: string, extension: string): string {
  // With "md", "Version 2.0" becomes "Version 2.0.md", while "a.txt" stays.
  return !extension || /\.[a-z]\w*$/i.test(path) ? path : `${path}.${extension}`;
}

/** Folders first, each kind by name. Hidden files stay hidden: whoever needs one types its name. */
async function readFolder(path: string, language: string): Promise<ShownFolder> {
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
  // For /home/docs the steps are /, home and docs, each with its full path.
  return parent === path ? [step] : [...trailTo(parent), step];
}

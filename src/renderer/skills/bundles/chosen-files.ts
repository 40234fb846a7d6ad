/** A file that the person has picked or dropped. */
export interface ChosenFile {
  readonly name: string;
  /** From the folder on that was picked or dropped; the bare name of a file that came by itself. */
  readonly path: string;
  /** Fails when the file is gone or closed to us. */
  readonly read: () => Promise<Uint8Array<ArrayBuffer>>;
}

/** What a file picker has given. */
export const pickedFiles = (files: Iterable<File>): readonly ChosenFile[] =>
  Array.from(files, (file) => chosenFile(file, file.webkitRelativePath || file.name));

const chosenFile = (file: File, path: string): ChosenFile => ({
  name: file.name,
  path,
  read: async () => new Uint8Array(await file.arrayBuffer()),
});

/**
 * All that was dropped, with the files of its folders. What can't be opened comes, too: whoever reads it learns which
 * it is. Must be called while the drop is being told.
 */
export async function filesFromDrop({ items, files }: DataTransfer): Promise<readonly ChosenFile[]> {
  const plain = pickedFiles(files);
  const entries = Array.from(items).flatMap((item) => (item.kind === 'file' ? (item.webkitGetAsEntry() ?? []) : []));
  if (entries.length === 0) return plain;
  return (await Promise.all(entries.map(filesWithin))).flat();
}

async function filesWithin(entry: FileSystemEntry): Promise<readonly ChosenFile[]> {
  const path = entry.fullPath.replace(/^\//, '');
  try {
    if (entry.isFile) return [chosenFile(await fileOf(entry as FileSystemFileEntry), path)];
    const inside = await entriesOf(entry as FileSystemDirectoryEntry);
    return (await Promise.all(inside.map(filesWithin))).flat();
  } catch (error) {
    return [{ name: entry.name, path, read: () => Promise.reject(error) }];
  }
}

const fileOf = (entry: FileSystemFileEntry) => new Promise<File>((resolve, reject) => entry.file(resolve, reject));

/** The browser lists a folder in pieces, until an empty one. */
async function entriesOf(folder: FileSystemDirectoryEntry): Promise<readonly FileSystemEntry[]> {
  const reader = folder.createReader();
  const next = () => new Promise<FileSystemEntry[]>((resolve, reject) => reader.readEntries(resolve, reject));
  const entries: FileSystemEntry[] = [];
  for (let piece = await next(); piece.length > 0; piece = await next()) entries.push(...piece);
  return entries;
}

const SKILL_FILE = /(?:^|\/)skill\.md$/i;

export const isSkillFile = (path: string) => SKILL_FILE.test(path);

export const isArchive = ({ name }: Pick<ChosenFile, 'name'>) => /\.(?:zip|skill)$/i.test(name);

/** One group a skill, and one for each archive that is no part of a skill. */
export function byBundle(files: readonly ChosenFile[]): readonly (readonly ChosenFile[])[] {
  const roots = files.filter(({ path }) => isSkillFile(path)).map(({ path }) => path.replace(/[^/]*$/, ''));
  const longestFirst = roots.toSorted((one, other) => other.length - one.length);
  const groups = new Map<ChosenFile | string, ChosenFile[]>();
  for (const file of files) {
    const root = longestFirst.find((known) => file.path.startsWith(known));
    const group = isArchive(file) && !root ? file : (root ?? longestFirst.at(-1) ?? '');
    groups.set(group, [...(groups.get(group) ?? []), file]);
  }
  return [...groups.values()];
}

/** What the folder might be called that an archive's skills go to. */
export function folderNameFromArchive(fileName: string): string {
  const bare = fileName.replace(/\.[a-z\d]+$/i, '');
  let name = bare;
  for (let shorter = withoutTail(name); shorter !== name; shorter = withoutTail(name)) name = shorter;
  const words = name.replace(/[-_]+/g, ' ').trim();
  return words === '' ? bare : words[0]!.toUpperCase() + words.slice(1);
}

const withoutTail = (name: string) => name.replace(/(?<=.)[-_](?:main|master|ru|en)$/i, '');

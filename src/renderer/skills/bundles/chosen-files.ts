import { groupBy } from '../../../shared/group-by.ts';

/** A file that the person has picked or dropped. */
export interface ChosenFile {
  readonly name: string;
  /** From the folder on that was picked or dropped; the bare name of a file that came by itself. */
  readonly path: string;
  /** Its first bytes, or all of them. Fails when the file is gone or closed to us. */
  readonly read: (limit?: number) => Promise<Uint8Array<ArrayBuffer>>;
  /** In the place of a folder that couldn't be looked into. */
  readonly isClosedFolder?: true;
}

/** What a file picker has given. */
export const pickedFiles = (files: Iterable<File>): readonly ChosenFile[] =>
  Array.from(files, (file) => ({
    name: file.name,
    path: file.webkitRelativePath || file.name,
    read: (limit) => bytesOf(file, limit),
  }));

const bytesOf = async (file: File, limit?: number) => new Uint8Array(await file.slice(0, limit).arrayBuffer());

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
  const { name } = entry;
  const path = entry.fullPath.replace(/^\//, '');
  if (entry.isFile) {
    // Opened anew each time: the person may have mended it since.
    const open = () => new Promise<File>((resolve, reject) => (entry as FileSystemFileEntry).file(resolve, reject));
    return [{ name, path, read: async (limit) => bytesOf(await open(), limit) }];
  }
  try {
    const inside = await entriesOf(entry as FileSystemDirectoryEntry);
    return (await Promise.all(inside.map(filesWithin))).flat();
  } catch (error) {
    return [{ name, path, read: () => Promise.reject(error), isClosedFolder: true }];
  }
}

const { compare } = new Intl.Collator('ru', { numeric: true });

/** The browser lists a folder in pieces, until an empty one, and in no order. */
async function entriesOf(folder: FileSystemDirectoryEntry): Promise<readonly FileSystemEntry[]> {
  const reader = folder.createReader();
  const next = () => new Promise<FileSystemEntry[]>((resolve, reject) => reader.readEntries(resolve, reject));
  const entries: FileSystemEntry[] = [];
  for (let piece = await next(); piece.length > 0; piece = await next()) entries.push(...piece);
  return entries.sort((one, other) => compare(one.name, other.name));
}

export const isSkillFile = (path: string) => /(?:^|\/)skill\.md$/i.test(path);

export const isArchive = ({ name }: Pick<ChosenFile, 'name'>) => /\.(?:zip|skill)$/i.test(name);

/** The folders of skills, the longest path first. */
const rootsOf = (files: readonly ChosenFile[]) =>
  files
    .flatMap(({ path }) => (isSkillFile(path) ? path.replace(/[^/]*$/, '') : []))
    .toSorted((one, other) => other.length - one.length);

/** Whether there are skills side by side, not merely one within another. */
export function holdsSeveralSkills(files: readonly ChosenFile[]): boolean {
  const roots = rootsOf(files);
  return roots.some((root) => !root.startsWith(roots.at(-1)!));
}

/** One group a skill, and one for each archive and each closed folder that is no part of a skill. */
export function byBundle(files: readonly ChosenFile[]): readonly (readonly ChosenFile[])[] {
  const longestFirst = rootsOf(files);
  // What the system's file manager leaves beside archives is no skill.
  const wanted = files.filter(({ name, isClosedFolder }) => isClosedFolder || !name.startsWith('.'));
  const groups = groupBy(wanted, (file): ChosenFile | string => {
    const root = longestFirst.find((known) => file.path.startsWith(known));
    const isAlone = isArchive(file) || file.isClosedFolder;
    return isAlone && !root ? file : (root ?? longestFirst.at(-1) ?? '');
  });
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

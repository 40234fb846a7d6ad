/*
 * Turns a skill's bundle into what a view of its files needs. The main text comes first in the
 * list, and binary content is replaced by its byte count, which can then be put into Russian
 * words. The tree is built from the paths alone, so it works on any list of entries with a path.
 * Nothing here keeps state.
 */
import { base64ByteLength } from '../../../contract/base64-text.ts';
import { isBinarySkillReference, type SkillBundleContent } from '../../../contract/skill-bundle.ts';
import { groupBy } from '../../../shared/group-by.ts';

export const SKILL_FILE = 'SKILL.md';

export interface SkillFileEntry {
  readonly path: string;
  readonly content: string;
  /** Only of a file that is no text. */
  readonly binaryBytes?: number;
}

export function bundleFiles({ skillMd, references }: SkillBundleContent): readonly SkillFileEntry[] {
  return [
    { path: SKILL_FILE, content: skillMd },
    ...references.map((reference) => {
      const { path, content } = reference;
      if (!isBinarySkillReference(reference)) return { path, content };
      return { path, content: '', binaryBytes: base64ByteLength(content) };
    }),
  ];
}

/**
 * Only the ending counts, in either case: "README.MD" is markdown, "notes.mdx" is text.
 */
export const fileKind = (path: string): 'markdown' | 'text' => (/\.(?:md|markdown)$/i.test(path) ? 'markdown' : 'text');

interface LabelledFile {
  readonly path: string;
  readonly label: string;
}

interface FileTree {
  readonly root: readonly LabelledFile[];
  readonly folders: readonly { readonly name: string; readonly files: readonly LabelledFile[] }[];
}

const byName = new Intl.Collator('ru').compare;

/** The files by the first folder of their paths; deeper ones are told by their labels. */
export function fileTree(files: readonly Pick<SkillFileEntry, 'path'>[]): FileTree {
  // A path without "/" gives -1, which would make slice cut off its last character; raised to 0,
  // it gives '', the key of the root.
  const groups = groupBy(files, ({ path }) => path.slice(0, Math.max(0, path.indexOf('/'))));
  // The extra 1 skips the slash: "scripts/lib/util.py" in "scripts" is labelled "lib/util.py".
  const labelled = (folder: string) =>
    (groups.get(folder) ?? []).map(({ path }) => ({ path, label: folder ? path.slice(folder.length + 1) : path }));
  const names = [...groups.keys()].filter((name) => name !== '').sort(byName);
  return { root: labelled(''), folders: names.map((name) => ({ name, files: labelled(name) })) };
}

const KIB = 1024;
const megabytes = new Intl.NumberFormat('ru', {
  minimumFractionDigits: 1,
  maximumFractionDigits: 1,
  useGrouping: false,
});

export function binaryFileWords(bytes: number): string {
  return `Двоичный файл, ${sizeWords(bytes)} — текстом не показывается`;
}

/**
 * The unit is chosen before rounding, so 1,048,575 bytes read as 1024 КБ, not 1,0 МБ.
 */
function sizeWords(bytes: number): string {
  if (bytes < KIB) return `${bytes} Б`;
  if (bytes < KIB * KIB) return `${Math.round(bytes / KIB)} КБ`;
  return `${megabytes.format(bytes / KIB / KIB)} МБ`;
}

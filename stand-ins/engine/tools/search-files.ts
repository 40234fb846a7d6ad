import { readdir, stat } from 'node:fs/promises';
import { dirname, isAbsolute } from 'node:path';
import { z } from 'zod';
import { defineTool } from './define-tool.ts';
import { fileFault } from './file-fault.ts';
import { enter, type Place } from './place.ts';
import { searchLines } from './ripgrep.ts';

const MAX_ENTRIES = 500;
const MAX_LINE_CHARS = 400;

const folder = z.string().min(1).default('.').describe("The folder to look in; the chat's own folder without it");

const listed = (lines: readonly string[], isCut: boolean, nothing: string) =>
  lines.length === 0 ? nothing : lines.join('\n') + (isCut ? '\n(There is more. Narrow the search.)' : '');

/** The program itself finds nothing in a place that isn't there. */
async function search({ path, name }: Place, args: readonly string[], abort: AbortSignal) {
  const found = await stat(path).catch((error: unknown) => {
    throw fileFault(name, error);
  });
  const folder = found.isDirectory() ? path : dirname(path);
  return searchLines({ folder, args: [...args, '--', path], maxLines: MAX_ENTRIES, abort });
}

export const listTool = defineTool({
  id: 'list',
  description: 'Lists what a folder holds. Names of folders end in "/".',
  args: { path: folder },
  async execute({ path }, call) {
    const place = await enter(call, 'list', path);
    const entries = await readdir(place.path, { withFileTypes: true }).catch((error: unknown) => {
      throw fileFault(place.name, error);
    });
    const names = entries.map((entry) => (entry.isDirectory() ? `${entry.name}/` : entry.name)).sort();
    const output = listed(names.slice(0, MAX_ENTRIES), names.length > MAX_ENTRIES, 'The folder is empty.');
    return { title: place.name, output };
  },
});

export const globTool = defineTool({
  id: 'glob',
  description: 'Finds files by their names, the newest first, in a folder and all folders in it.',
  args: { pattern: z.string().min(1).describe('For example "*.md" or "reports/**/*.csv"'), path: folder },
  async execute({ pattern, path }, call) {
    if (isAbsolute(pattern)) throw new Error('Give the folder as path, and as pattern only what follows it.');
    const place = await enter(call, 'glob', path);
    const layout = ['--files', '--sortr=modified', `--glob=${pattern.replace(/^\.\//, '')}`];
    const { lines, isCut } = await search(place, layout, call.abort);
    return { title: pattern, output: listed(lines, isCut, `No file fits ${pattern}.`) };
  },
});

export const grepTool = defineTool({
  id: 'grep',
  description: 'Finds lines that fit a regular expression in text files, each with its file and line number.',
  args: {
    pattern: z.string().min(1).describe('A regular expression'),
    path: folder,
    include: z.string().min(1).optional().describe('Only files with such names, for example "*.md"'),
  },
  async execute({ pattern, path, include }, call) {
    const place = await enter(call, 'grep', path);
    const layout = ['--heading', '--line-number', '--with-filename', `--max-columns=${MAX_LINE_CHARS}`];
    const files = include ? [`--glob=${include}`] : [];
    const args = [...layout, '--max-columns-preview', ...files, `--regexp=${pattern}`];
    const { lines, isCut } = await search(place, args, call.abort);
    return { title: pattern, output: listed(lines, isCut, `Nothing fits ${pattern}.`) };
  },
});

/*
 * Lets the model list a folder, find files by name and search their text. Each tool passes its
 * path through `enter` before it touches the disk. Listing reads the folder directly, while the
 * other two build arguments for ripgrep and share `search`, which checks the place, picks the
 * working folder and runs the program. All three end in `listed`, which words an empty result and
 * marks a cut one.
 */
import { execFile } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { delimiter, dirname, isAbsolute, join } from 'node:path';
import { z } from 'zod';
import { defineTool } from './engine-tool.ts';
import { enter, type Place } from './place.ts';
import { fileFault } from './text-file.ts';

const MAX_ENTRIES = 500;
const MAX_LINE_CHARS = 400;
const folder = z.string().min(1).default('.').describe("The folder to look in; the chat's own folder without it");

export const listTool = defineTool({
  id: 'list',
  description: 'Lists what a folder holds. Names of folders end in "/".',
  args: { path: folder },
  async execute({ path }, call) {
    const place = await enter(call, 'list', path);
    const entries = await readdir(place.path, { withFileTypes: true }).catch((error: unknown) => {
      throw fileFault(place.name, error);
    });
    // The slash is added before sorting and so takes part in the order. A link to a folder gets
    // none, since the entry describes the link itself.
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
    // The file name is asked for outright because ripgrep leaves it out when it searches a single
    // file.
    const layout = ['--heading', '--line-number', '--with-filename', `--max-columns=${MAX_LINE_CHARS}`];
    const files = include ? [`--glob=${include}`] : [];
    // Long lines come shortened; without the preview option ripgrep would leave out their text.
    // The pattern is joined to its option, so one that starts with "-" isn't taken for an option
    // itself.
    const args = [...layout, '--max-columns-preview', ...files, `--regexp=${pattern}`];
    const { lines, isCut } = await search(place, args, call.abort);
    return { title: pattern, output: listed(lines, isCut, `Nothing fits ${pattern}.`) };
  },
});

const listed = (lines: readonly string[], isCut: boolean, nothing: string) =>
  lines.length === 0 ? nothing : lines.join('\n') + (isCut ? '\n(There is more. Narrow the search.)' : '');

/** The program itself finds nothing in a place that isn't there. */
async function search({ path, name }: Place, args: readonly string[], abort: AbortSignal) {
  // Needed because `--no-messages` silences the complaint about a missing path, which would then
  // look like a search without results.
  const found = await stat(path).catch((error: unknown) => {
    throw fileFault(name, error);
  });
  // A process can't start in a file, so a search within one file starts in its parent folder.
  const folder = found.isDirectory() ? path : dirname(path);
  // After "--" nothing is read as an option, whatever the path begins with.
  return searchLines({ folder, args: [...args, '--', path], maxLines: MAX_ENTRIES, abort });
}

const PROGRAM = process.platform === 'win32' ? 'rg.exe' : 'rg';
const MAX_OUTPUT_BYTES = 1024 * 1024;

interface Search {
  /** From here the patterns for files count. */
  readonly folder: string;
  readonly args: readonly string[];
  readonly maxLines: number;
  readonly abort: AbortSignal;
}

/** The lines that the search program writes; those past the limit are dropped. */
async function searchLines({ folder, args, maxLines, abort }: Search) {
  const program = findProgram();
  const output = await new Promise<string>((done, failed) => {
    const options = { cwd: folder, signal: abort, maxBuffer: MAX_OUTPUT_BYTES };
    execFile(program, ['--no-config', '--no-messages', ...args], options, (error, stdout, stderr) => {
      // Comes first because an abort also ends the program with an error; the caller gets the
      // signal's own reason.
      if (abort.aborted) failed(abort.reason);
      // It also ends with an error when nothing fits, when a file can't be opened and when it is cut short.
      else if (error && stderr.trim()) failed(new Error(`The search failed. Correct the pattern. ${stderr.trim()}`));
      else done(stdout);
    });
  });
  // Drops the piece after the last line end and the blank lines between the files of a grep. File
  // names in headings still count towards the limit.
  const lines = output.split('\n').filter(Boolean);
  return { lines: lines.slice(0, maxLines), isCut: lines.length > maxLines };
}

/** Looked for here, since Windows would first take a program of that name from the working folder. */
function findProgram(): string {
  // Relative entries such as "." would be looked up from the working folder. An unset PATH leaves
  // no folders at all and ends in the error below.
  const folders = (process.env.PATH ?? '').split(delimiter).filter((folder) => isAbsolute(folder));
  const program = folders.map((folder) => join(folder, PROGRAM)).find(isExecutable);
  if (program) return program;
  throw new Error(
    'The search program ripgrep (rg) is missing on this computer. Go on with list and read, and tell the person.',
  );
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

import { execFile } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, isAbsolute, join } from 'node:path';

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
export async function searchLines({ folder, args, maxLines, abort }: Search) {
  const program = findProgram();
  const output = await new Promise<string>((done, failed) => {
    const options = { cwd: folder, signal: abort, maxBuffer: MAX_OUTPUT_BYTES };
    execFile(program, ['--no-config', '--no-messages', ...args], options, (error, stdout, stderr) => {
      if (abort.aborted) failed(abort.reason);
      // It also ends with an error when nothing fits, when a file can't be opened and when it is cut short.
      else if (error && stderr.trim()) failed(new Error(`The search failed. Correct the pattern. ${stderr.trim()}`));
      else done(stdout);
    });
  });
  const lines = output.split('\n').filter(Boolean);
  return { lines: lines.slice(0, maxLines), isCut: lines.length > maxLines };
}

/** Looked for here, since Windows would first take a program of that name from the working folder. */
function findProgram(): string {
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

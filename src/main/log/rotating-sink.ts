import { appendFileSync, closeSync, fstatSync, openSync, renameSync, rmSync, statSync } from 'node:fs';
import { makePrivateDirectory } from '../data-folder/private-files.ts';
import type { LogSink } from './create-logger.ts';
import { type LogPlace, layoutOf } from './log-layout.ts';
import { reportLostLines } from './report-lost-lines.ts';

/** Writes each line before it returns, so that the last words of a crash are on disk. */
export function createRotatingSink(place: LogPlace): LogSink {
  const { dir, maxBytes, current, files } = layoutOf(place);

  /** The folder is made when it turns out to be missing: looking for it at each line would cost more than the line. */
  const open = () => {
    try {
      return openSync(current, 'a', 0o600);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      makePrivateDirectory(dir);
      return openSync(current, 'a', 0o600);
    }
  };

  /** False when the line has no room left in the current file. */
  const append = (payload: string) => {
    const file = open();
    try {
      const { size } = fstatSync(file);
      if (size > 0 && size + Buffer.byteLength(payload) > maxBytes) return false;
      appendFileSync(file, payload);
      return true;
    } finally {
      closeSync(file);
    }
  };

  return (line) => {
    const payload = `${line}\n`;
    try {
      while (!append(payload)) rotate(files);
    } catch (error) {
      reportLostLines([line], error);
    }
  };
}

/** Each file takes the place of the next older one; the oldest goes. */
function rotate(files: readonly string[]): void {
  rmSync(files.at(-1)!, { force: true });
  for (let index = files.length - 2; index >= 0; index--) {
    const size = statSync(files[index]!, { throwIfNoEntry: false })?.size ?? 0;
    if (size > 0) renameSync(files[index]!, files[index + 1]!);
  }
}

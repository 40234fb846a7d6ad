/*
 * Appends log lines to one file and, before a line would take it past the byte limit, shifts the
 * older files up by one number. The size is asked of the disk for each line, so nothing is
 * remembered between calls.
 */
import { appendFileSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { LogSink } from './create-logger.ts';

export interface LogLayout {
  readonly dir: string;
  readonly group?: string;
  readonly maxBytes?: number;
  /** The current file and the rotated ones together. */
  readonly maxFiles?: number;
}

/** Writes each line before it returns, so that the last words of a crash are on disk. */
export function createRotatingSink({
  dir,
  group = 'orvanta',
  maxBytes = 10 * 1024 * 1024,
  maxFiles = 5,
}: LogLayout): LogSink {
  const current = join(dir, `${group}.log`);
  const rotated = (index: number) => join(dir, `${group}.${index}.log`);

  const rotate = () => {
    // With room for a single file there is nothing to rotate into, so the old lines are dropped.
    if (maxFiles <= 1) return rmSync(current, { force: true });
    rmSync(rotated(maxFiles - 1), { force: true });
    // Goes from the highest number down, so that no rename lands on a file still to be moved. With
    // maxFiles 5, file 4 is deleted, then 3 becomes 4, 2 becomes 3, 1 becomes 2, and the current
    // file becomes 1.
    for (let index = maxFiles - 2; index >= 1; index--) {
      if (sizeOf(rotated(index)) > 0) renameSync(rotated(index), rotated(index + 1));
    }
    renameSync(current, rotated(1));
  };

  return (line) => {
    const payload = `${line}\n`;
    try {
      mkdirSync(dir, { recursive: true, mode: 0o700 });
      const size = sizeOf(current);
      // An empty file is not rotated, so a line longer than the limit is still written, alone in
      // its file.
      if (size > 0 && size + Buffer.byteLength(payload) > maxBytes) rotate();
      appendFileSync(current, payload, { mode: 0o600 });
    } catch (error) {
      // A failing disk must not fail the caller, so the line goes to the console instead.
      console.error(line);
      console.error(`[orvanta] log sink unavailable: ${error}`);
    }
  };
}

function sizeOf(path: string): number {
  return statSync(path, { throwIfNoEntry: false })?.size ?? 0;
}

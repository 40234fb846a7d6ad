import { appendFileSync, closeSync, fstatSync, openSync, readSync, renameSync, rmSync, statSync } from 'node:fs';
import { open, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { makePrivateDirectory, makePrivateDirectoryAsync } from '../data-folder/private-files.ts';
import type { LogSink } from './create-logger.ts';

/** The folder of all logs, inside the data folder. */
export const LOGS_DIRECTORY_NAME = 'logs';

export interface LogPlace {
  readonly dir: string;
  /** Begins the names of the log's files. */
  readonly group?: string;
  readonly maxBytes?: number;
  /** The current file and the rotated ones together. */
  readonly maxFiles?: number;
}

interface LogLayout {
  readonly dir: string;
  readonly maxBytes: number;
  readonly current: string;
  /** The current file, then the rotated ones, newest first; any of them may be missing. */
  readonly files: readonly string[];
}

function layoutOf({ dir, group = 'orvanta', maxBytes = 10 * 1024 * 1024, maxFiles = 5 }: LogPlace): LogLayout {
  const current = join(dir, `${group}.log`);
  const rotated = Array.from({ length: Math.max(maxFiles - 1, 0) }, (_, at) => join(dir, `${group}.${at + 1}.log`));
  return { dir, maxBytes, current, files: [current, ...rotated] };
}

/** Where a log's lines stand, in the order in which they were written; any of the files may be missing. */
export function logFilesOldestFirst(place: Pick<LogPlace, 'dir' | 'group'>): readonly string[] {
  return layoutOf(place).files.toReversed();
}

/** Writes each line before it returns, so that the last words of a crash are on disk. */
export function createRotatingSink(place: LogPlace): LogSink {
  const { dir, maxBytes, current, files } = layoutOf(place);

  /** The folder is made when it turns out to be missing: looking for it at each line would cost more than the line. */
  const openCurrent = () => {
    try {
      return openSync(current, 'a+', 0o600);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      makePrivateDirectory(dir);
      return openSync(current, 'a+', 0o600);
    }
  };

  /** False when the line has no room left in the current file. */
  const append = (payload: string) => {
    const file = openCurrent();
    const last = Buffer.from('\n');
    try {
      const { size } = fstatSync(file);
      if (size > 0 && size + Buffer.byteLength(payload) > maxBytes) return false;
      if (size > 0) readSync(file, last, 0, 1, size - 1);
      appendFileSync(file, onOwnLine(last, payload));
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

/** What was written last may have been cut off by a full disk or a crash: it must not spoil what follows. */
function onOwnLine(last: Buffer, payload: string): string {
  return last.toString() === '\n' ? payload : `\n${payload}`;
}

/** Each file takes the place of the next older one; the oldest goes. */
function rotate(files: readonly string[]): void {
  rmSync(files.at(-1)!, { force: true });
  for (let index = files.length - 2; index >= 0; index--) {
    const size = statSync(files[index]!, { throwIfNoEntry: false })?.size ?? 0;
    if (size > 0) renameSync(files[index]!, files[index + 1]!);
  }
}

export interface BackgroundSink {
  (line: string): void;
  /** Settles when everything written so far is on disk or reported as lost. */
  idle(): Promise<void>;
}

/** Never makes its caller wait: what arrives during one write goes out together with the next. */
export function createBackgroundSink(place: LogPlace): BackgroundSink {
  const { dir, maxBytes, current, files } = layoutOf(place);
  let pending: string[] = [];
  let written = Promise.resolve();

  const write = async (lines: readonly string[]) => {
    await makePrivateDirectoryAsync(dir);
    let size = await sizeOf(current);
    let chunk = '';
    for (const line of lines) {
      const payload = `${line}\n`;
      const bytes = Buffer.byteLength(payload);
      if (size > 0 && size + bytes > maxBytes) {
        await append(current, chunk);
        await rotateAsync(files);
        size = 0;
        chunk = '';
      }
      chunk += payload;
      size += bytes;
    }
    await append(current, chunk);
  };

  const writePending = async () => {
    const lines = pending;
    pending = [];
    await write(lines).catch((error: unknown) => reportLostLines(lines, error));
  };

  const sink = (line: string) => {
    if (pending.length === 0) written = written.then(writePending);
    pending.push(line);
  };
  return Object.assign(sink, { idle: () => written });
}

async function append(path: string, chunk: string): Promise<void> {
  if (chunk === '') return;
  const file = await open(path, 'a+', 0o600);
  try {
    const { size } = await file.stat();
    const last = Buffer.from('\n');
    if (size > 0) await file.read(last, 0, 1, size - 1);
    await file.appendFile(onOwnLine(last, chunk));
  } finally {
    await file.close();
  }
}

async function rotateAsync(files: readonly string[]): Promise<void> {
  await rm(files.at(-1)!, { force: true });
  for (let index = files.length - 2; index >= 0; index--) {
    if ((await sizeOf(files[index]!)) > 0) await rename(files[index]!, files[index + 1]!);
  }
}

async function sizeOf(path: string): Promise<number> {
  try {
    return (await stat(path)).size;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return 0;
    throw error;
  }
}

/** What can't be written to a log goes to the console, the last place left. */
function reportLostLines(lines: readonly string[], error: unknown): void {
  for (const line of lines) console.error(line);
  console.error(`[orvanta] log sink unavailable: ${error}`);
}

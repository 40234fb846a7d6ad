import { join } from 'node:path';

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

export interface LogLayout {
  readonly dir: string;
  readonly maxBytes: number;
  readonly current: string;
  /** The current file, then the rotated ones, newest first; any of them may be missing. */
  readonly files: readonly string[];
}

export function layoutOf({ dir, group = 'orvanta', maxBytes = 10 * 1024 * 1024, maxFiles = 5 }: LogPlace): LogLayout {
  const current = join(dir, `${group}.log`);
  const rotated = Array.from({ length: Math.max(maxFiles - 1, 0) }, (_, at) => join(dir, `${group}.${at + 1}.log`));
  return { dir, maxBytes, current, files: [current, ...rotated] };
}

/** Where a log's lines stand, in the order in which they were written; any of the files may be missing. */
export function logFilesOldestFirst(place: Pick<LogPlace, 'dir' | 'group'>): readonly string[] {
  return layoutOf(place).files.toReversed();
}

import { closeSync, fstatSync, openSync, read, readSync } from 'node:fs';
import { promisify } from 'node:util';
import type { JsonObject } from '../../../contract/json-object.ts';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import { type Scrubbed, scrubString } from '../../telemetry/scrub.ts';
import { type Steps, take } from './steps.ts';

/** Small enough to work through a piece between two frames of the window. */
const PIECE_BYTES = 256 * 1024;
const LINE_FEED = 0x0a;

const readLater = promisify(read);

interface OpenFile {
  readonly descriptor: number;
  readonly size: number;
  readonly modifiedMs: number;
}

/** Opens what can be opened, all at once: a log that is rotated meanwhile is neither skipped nor read twice. */
export function openFiles(paths: readonly string[]): OpenFile[] {
  return paths.flatMap((path) => {
    try {
      const descriptor = openSync(path, 'r');
      const { size, mtimeMs } = fstatSync(descriptor);
      return [{ descriptor, size, modifiedMs: mtimeMs }];
    } catch {
      return [];
    }
  });
}

export function closeFiles(files: readonly OpenFile[]): void {
  for (const { descriptor } of files) closeSync(descriptor);
}

/** Gives the file's lines in portions, without the empty ones; what can't be read has none. */
export function* readLines(file: OpenFile, visit: (lines: string[]) => void): Steps<void> {
  let begun: Buffer[] = [];
  for (let at = 0; at < file.size; ) {
    const piece = yield* readPiece(file, at);
    if (piece.length === 0) break;
    at += piece.length;
    const end = piece.lastIndexOf(LINE_FEED) + 1;
    if (end > 0) {
      visit(linesOf([...begun, piece.subarray(0, end)]));
      begun = [];
    }
    begun.push(piece.subarray(end));
  }
  visit(linesOf(begun));
}

function* readPiece({ descriptor, size }: OpenFile, at: number): Steps<Buffer> {
  const piece = Buffer.allocUnsafe(Math.min(PIECE_BYTES, size - at));
  try {
    const length = yield* take({
      now: () => readSync(descriptor, piece, 0, piece.length, at),
      later: async () => (await readLater(descriptor, piece, 0, piece.length, at)).bytesRead,
    });
    return piece.subarray(0, length);
  } catch {
    return piece.subarray(0, 0);
  }
}

function linesOf(pieces: readonly Buffer[]): string[] {
  return Buffer.concat(pieces).toString('utf8').split(/\r?\n/).filter(Boolean);
}

const LEADING_TIME = /^(\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(?:\.\d+)?(?:Z|[+-]\d{2}:\d{2})) /;

/** The fields of a line that is a record. */
export function recordOf(line: string): JsonObject | null {
  return line.startsWith('{') ? jsonObjectIn(line) : null;
}

/** When the line was written, in milliseconds; null when it doesn't say. */
export function timeOf(line: string, record: JsonObject | null): number | null {
  const leading = LEADING_TIME.exec(line)?.[1];
  const time = leading ?? record?.time;
  const moment = typeof time === 'string' ? Date.parse(time) : time;
  return typeof moment === 'number' && Number.isFinite(moment) ? moment : null;
}

/** Line by line only where the whole has something to take out: most of a log has nothing. */
export function scrubLines(lines: readonly string[], secrets: readonly string[]): Scrubbed<readonly string[]> {
  if (!scrubString(lines.join('\n'), secrets).hit) return { value: lines, hit: false };
  const scrubbed = lines.map((line) => scrubString(line, secrets));
  return { value: scrubbed.map(({ value }) => value), hit: scrubbed.some(({ hit }) => hit) };
}

import { readFileSync, rmSync } from 'node:fs';
import { z } from 'zod';
import { writeFileAtomic } from '../../data-folder/private-files.ts';

const engineLockSchema = z.object({
  pid: z.int().positive(),
  port: z.int().positive(),
  binaryPath: z.string().min(1),
  startedAt: z.string().min(1),
});

/** One running engine, written down so that the next start finds it if we end without ending it. */
export type EngineLock = z.infer<typeof engineLockSchema>;

export function writeLockFile(path: string, { pid, port, binaryPath, startedAt }: EngineLock): void {
  writeFileAtomic(path, JSON.stringify({ pid, port, binaryPath, startedAt }));
}

export function readLockFile(path: string): EngineLock | null {
  return readRecord(path, engineLockSchema);
}

export function clearLockFile(path: string): void {
  rmSync(path, { force: true });
}

/** The engines that a start found alive and could not prove to be ours. */
export function writeOrphanFile(path: string, records: readonly EngineLock[]): void {
  if (records.length === 0) rmSync(path, { force: true });
  else writeFileAtomic(path, JSON.stringify(records));
}

export function readOrphanFile(path: string): readonly EngineLock[] {
  return readRecord(path, z.array(engineLockSchema)) ?? [];
}

/** A damaged record must never stop a start: it reads as none. */
function readRecord<Schema extends z.ZodType>(path: string, schema: Schema): z.infer<Schema> | null {
  try {
    return schema.parse(JSON.parse(readFileSync(path, 'utf8')));
  } catch {
    return null;
  }
}

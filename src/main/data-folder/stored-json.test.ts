/*
 * Checks `readStoredJson` together with the atomic writers, since a failed read must also block
 * later writes of that path. Faults are simulated by replacing `readFileSync` for a set number of
 * calls, and each test gets its own file.
 */
import fs, { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { z } from 'zod';
import { writeFileAtomic, writeFileAtomicAsync } from './private-files.ts';
import { readStoredJson } from './stored-json.ts';

const storedFile = (contents: string) => {
  const file = join(mkdtempSync(join(tmpdir(), 'stored-')), 'forks.json');
  writeFileSync(file, contents);
  return file;
};
const read = (file: string) => {
  const damage: string[] = [];
  return { kept: readStoredJson(file, z.array(z.string()), (how) => damage.push(how)), damage };
};

/**
 * Taken before any spy is set, so that the replacement can reach the real function without calling
 * itself.
 */
const readWell = fs.readFileSync;
/** So many reads fail, as they do while another program holds the file. */
function failReads(times: number): void {
  vi.spyOn(fs, 'readFileSync').mockImplementation(((...args: Parameters<typeof readWell>) => {
    if (times-- > 0) throw Object.assign(new Error('EBUSY: resource busy'), { code: 'EBUSY' });
    return readWell(...args);
  }) as typeof readWell);
  // Named imports of `node:fs` don't follow a change to the default object until they are synced;
  // the same is needed after restoring.
  syncBuiltinESMExports();
}
afterEach(() => {
  vi.restoreAllMocks();
  syncBuiltinESMExports();
});

test('a mark of the byte order before the text is no damage, nor is a fault that passes', () => {
  const file = storedFile('\ufeff["a"]');
  // One fault is fewer than the three tries of a read, so the second try succeeds and no damage is
  // told.
  failReads(1);
  expect(read(file)).toEqual({ kept: ['a'], damage: [] });
});

test('a file that can not be opened is neither moved nor written until it has been read', async () => {
  const file = storedFile('["a"]');
  // Infinity stays the same when counted down, so no try succeeds.
  failReads(Number.POSITIVE_INFINITY);
  expect(read(file)).toEqual({ kept: undefined, damage: ['unopened'] });
  expect(() => writeFileAtomic(file, '[]')).toThrow('not replaced');
  await expect(writeFileAtomicAsync(file, '[]')).rejects.toThrow('not replaced');

  vi.restoreAllMocks();
  syncBuiltinESMExports();
  expect(readdirSync(join(file, '..'))).toEqual(['forks.json']);
  // A read that succeeds lifts the block, which is why the write after it goes through.
  expect(read(file).kept).toEqual(['a']);
  writeFileAtomic(file, '["b"]');
  expect(readFileSync(file, 'utf8')).toBe('["b"]');
});

/*
 * Tries the private writers on real temporary folders: the order of overlapping writes, the
 * clean-up after a failed one, and the modes of files and folders. Each test ends by looking at
 * what lies on the disk.
 */
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  makePrivateDirectory,
  makePrivateDirectoryAsync,
  writeFileAtomic,
  writeFileAtomicAsync,
  writePrivateFileAsync,
} from './private-files.ts';

const folder = () => mkdtempSync(join(tmpdir(), 'orvanta-private-'));
const modeOf = (path: string) => (statSync(path).mode & 0o777).toString(8);

test('writes of one path that start together put whole files in place, the last one last', async () => {
  const dir = folder();
  const file = join(dir, 'tasks.json');
  // The last text has 58,000 characters, the first 200,000: without a queue, the last could finish
  // early and be overwritten.
  const texts = Array.from({ length: 20 }, (_, index) => String(index).repeat(200_000 - index * 9000));

  const seen = new Set<string>();
  // Read as soon as each write ends, when a later one may already be in place; so any whole text
  // will do, but no mixture.
  const writes = texts.map((text) => writeFileAtomicAsync(file, text).then(() => seen.add(readFileSync(file, 'utf8'))));
  await Promise.all(writes);

  expect([...seen].every((text) => texts.includes(text))).toBe(true);
  expect(readFileSync(file, 'utf8') === texts.at(-1)).toBe(true);
  expect(readdirSync(dir)).toEqual(['tasks.json']);
  expect(modeOf(file)).toBe('600');
});

test('a write that fails leaves nothing beside the file and does not stop the next', async () => {
  const dir = folder();
  const file = join(dir, 'forks.json');
  // A file can't be renamed over a folder, so the write fails at its last step, with the temporary
  // file already there.
  mkdirSync(join(file, 'in-the-way'), { recursive: true });

  expect(() => writeFileAtomic(file, 'old')).toThrow();
  const failed = writeFileAtomicAsync(file, 'old');
  const next = failed.catch(() => {
    rmSync(file, { recursive: true });
    // The temporary file is opened with `wx`, which refuses an existing one, so the write succeeds
    // only if it removes this first.
    writeFileSync(`${file}.tmp`, 'left by a crash');
    return writeFileAtomicAsync(file, 'new');
  });

  await expect(failed).rejects.toThrow();
  await next;
  expect(readdirSync(dir)).toEqual(['forks.json']);
  expect(readFileSync(file, 'utf8')).toBe('new');
});

test.skipIf(process.platform === 'win32')('what stood open to others is closed to them', async () => {
  const dir = join(folder(), 'a', 'b');
  makePrivateDirectory(dir);
  // Making a folder that exists leaves its mode alone; only the explicit `chmod` brings back 700.
  chmodSync(dir, 0o755);
  await makePrivateDirectoryAsync(dir);
  expect([modeOf(join(dir, '..')), modeOf(dir)]).toEqual(['700', '700']);

  const file = join(dir, 'config.json');
  // The mode given on opening counts only for new files, and the longer text would show if the old
  // end were left.
  writeFileSync(file, 'a longer text than the next', { mode: 0o644 });
  await writePrivateFileAsync(file, 'secret');
  expect([modeOf(file), readFileSync(file, 'utf8')]).toEqual(['600', 'secret']);
});

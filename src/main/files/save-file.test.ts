/*
 * Checks `saveFile` on real files in a temporary directory: once with contents that fail midway,
 * once through a symbolic link.
 */
import {
  chmodSync,
  lstatSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { saveFile } from './save-file.ts';

test('a save that breaks off leaves the older file as it was, and nothing beside it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'save-'));
  const file = join(folder, 'Отчёт.md');
  writeFileSync(file, 'the only copy');
  // Yields a large piece before it throws, so the fault comes when writing may already have begun.
  function* brokenOff() {
    yield 'x'.repeat(100_000);
    throw Object.assign(new Error('no space left on device'), { code: 'ENOSPC' });
  }
  await expect(saveFile(file, brokenOff())).rejects.toThrow('no space');
  expect(readFileSync(file, 'utf8')).toBe('the only copy');
  // Lists the whole folder, so a leftover under any name would show.
  expect(readdirSync(folder)).toEqual(['Отчёт.md']);
});

test.skipIf(process.platform === 'win32')('a link goes on pointing to the file, which keeps its mode', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'save-'));
  const file = join(folder, 'report.md');
  const link = join(folder, 'link.md');
  writeFileSync(file, 'old');
  // Set separately because the mode of a new file is narrowed by the umask; a replacement made
  // with default rights would usually differ from this.
  chmodSync(file, 0o666);
  symlinkSync('report.md', link);
  await saveFile(link, ['n', 'ew']);
  expect([readFileSync(file, 'utf8'), lstatSync(link).isSymbolicLink()]).toEqual(['new', true]);
  expect(statSync(file).mode & 0o777).toBe(0o666);
});

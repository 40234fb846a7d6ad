import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { existingFolders, isLocalPath } from './existing-folders.ts';

test.skipIf(process.platform === 'win32')(
  'folders stay in their order, and only the first 200 paths are looked at',
  async () => {
    const root = mkdtempSync(join(tmpdir(), 'folders-'));
    const [first, second, file] = ['Проект', 'b', 'file'].map((name) => join(root, name)) as [string, string, string];
    mkdirSync(first);
    mkdirSync(second);
    writeFileSync(file, '');
    const asked = [second, file, 7, join(root, 'gone'), `/${first}`, 'b', first];
    expect(await existingFolders(asked)).toEqual([second, first]);
    expect(await existingFolders([...Array(200).fill(file), first])).toEqual([]);
    expect(await existingFolders({ 0: first })).toEqual([]);
  },
);

test.each([
  ['C:\\Проекты\\Отчёт', true],
  ['d:/work', true],
  ['C:\\', true],
  ['C:\\a\\\\b', false],
  ['C://a', false],
  ['C:a', false],
  ['\\\\server\\share', false],
  ['//server/share', false],
  ['/home', false],
])('on Windows %s is looked at: %s', (path, looked) => {
  expect(isLocalPath(path, 'win32')).toBe(looked);
});

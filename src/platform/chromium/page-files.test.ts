/*
 * Reads the same table of addresses twice, first from the disk and then from memory, and expects
 * equal results. Null stands for an address that names no file or leads out of the folder.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createPageFiles } from './page-files.ts';

let root: string;

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'page-files-'));
  await mkdir(join(root, 'page', 'assets'), { recursive: true });
  // Its path begins with that of `page`, so comparing the beginnings without a separator would
  // take it for a part of that folder.
  await mkdir(join(root, 'page-secret'));
  for (const file of ['page/index.html', 'page/assets/чат.js', 'page-secret/key.txt', 'key.txt']) {
    // Each file contains its own path, so the content tells which one was read.
    await writeFile(join(root, file), file);
  }
});
afterAll(() => rm(root, { recursive: true }));

const ADDRESSES: [path: string, content: string | null][] = [
  ['/', 'page/index.html'],
  ['/assets/%D1%87%D0%B0%D1%82.js', 'page/assets/чат.js'],
  ['/assets', null],
  ['/missing.js', null],
  ['/../key.txt', null],
  ['/..%2fkey.txt', null],
  ['/assets/%2e%2e/%2e%2e/page-secret/key.txt', null],
  ['/..%2fpage-secret%2fkey.txt', null],
  ['/index.html%00.js', null],
  ['/%', null],
];

test('an address gives a file below the folder and no other, also when an update has taken the folder away', async () => {
  const files = createPageFiles();
  const folder = join(root, 'page');
  const given = async () => {
    const contents = ADDRESSES.map(async ([path]) => [path, (await files.read(folder, path))?.body.toString() ?? null]);
    return Promise.all(contents);
  };
  expect(await given()).toEqual(ADDRESSES);
  await files.keep(folder);
  // From here on only memory can answer.
  await rm(folder, { recursive: true });
  expect(await given()).toEqual(ADDRESSES);
});

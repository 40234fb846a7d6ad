import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { readPageFile } from './page-files.ts';

let root: string;

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'page-files-'));
  await mkdir(join(root, 'page', 'assets'), { recursive: true });
  await mkdir(join(root, 'page-secret'));
  for (const file of ['page/index.html', 'page/assets/чат.js', 'page-secret/key.txt', 'key.txt']) {
    await writeFile(join(root, file), file);
  }
});
afterAll(() => rm(root, { recursive: true }));

test.each([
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
])('%s gives %s', async (path, content) => {
  const file = await readPageFile(join(root, 'page'), path);
  expect(file?.body.toString() ?? null).toBe(content);
});

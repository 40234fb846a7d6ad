import { mkdtemp, readdir, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { holdFile } from './held-file.ts';

test('what a killed save left beside a document goes when one is opened there, and a save under way goes on', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'held-'));
  const [document, left, underWay] = ['Договор.docx', '.~0123456789abcdef.tmp', '.~fedcba9876543210.tmp'];
  for (const name of [document, left, underWay]) await writeFile(join(folder, name), '');
  await utimes(join(folder, left), 0, 0);
  await holdFile(join(folder, document));
  expect((await readdir(folder)).sort()).toEqual([underWay, document]);
});

/*
 * Works on real files in fresh temporary folders: one test opens a document beside two drafts of
 * different age, the other lets three holders of one file save together, twenty times over.
 */
import { createHash } from 'node:crypto';
import { mkdtemp, readdir, readFile, utimes, writeFile } from 'node:fs/promises';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { holdFile } from './held-file.ts';

test('what a killed save left beside a document goes when one is opened there, and a save under way goes on', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'held-'));
  const [document, left, underWay] = ['Договор.docx', '.~0123456789abcdef.tmp', '.~fedcba9876543210.tmp'];
  for (const name of [document, left, underWay]) await writeFile(join(folder, name), '');
  // Dates this draft to 1970, far beyond the minute after which `holdFile` removes one; the other
  // keeps its fresh time.
  await utimes(join(folder, left), 0, 0);
  await holdFile(join(folder, document));
  expect((await readdir(folder)).sort()).toEqual([underWay, document]);
});

test('of programs that save at once one writes, and the others hear that the file has changed, also after a killed one', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'held-'));
  const path = join(folder, 'Договор.docx');
  // Has to equal the lock name that `replace` derives from the document's base name.
  const lock = `.~${createHash('sha256').update('Договор.docx').digest('hex').slice(0, 16)}.tmp`;
  await writeFile(path, 'old');
  for (let round = 0; round < 20; round += 1) {
    const programs = await Promise.all([1, 2, 3].map(() => holdFile(path)));
    // No system has so many processes.
    await writeFile(join(folder, lock), `${hostname()} ${2 ** 30} killed`);
    const texts = programs.map((_, index) => `${round} ${index}`);
    const outcomes = await Promise.all(programs.map((program, index) => program.replace(Buffer.from(texts[index]!))));
    // Sorts a copy, as the next line needs the outcomes in the programs' order to find whose text
    // was written.
    expect(outcomes.toSorted()).toEqual(['changed', 'changed', 'written']);
    expect(await readFile(path, 'utf8')).toBe(texts[outcomes.indexOf('written')]);
  }
});

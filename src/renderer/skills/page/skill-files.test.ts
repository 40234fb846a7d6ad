/*
 * Checks how a skill's bundle becomes a flat list of entries, how their paths split into root
 * files and folders, and how a binary file's size is worded.
 */
import { expect, test } from 'vitest';
import { binaryFileWords, bundleFiles, fileTree } from './skill-files.ts';

test('the files of a skill stand by their first folders', () => {
  const files = bundleFiles({
    skillMd: '# A',
    references: [
      { path: 'scripts/run.py', content: '' },
      { path: 'scripts/lib/util.py', content: '' },
      { path: 'README.md', content: '' },
      { path: 'assets/logo.png', content: 'iVAA', encoding: 'base64' },
    ],
  });
  // "iVAA" is four base64 characters without padding, so it stands for 3 bytes; the encoded text
  // itself is dropped.
  expect(files.at(-1)).toEqual({ path: 'assets/logo.png', content: '', binaryBytes: 3 });
  const { root, folders } = fileTree(files);
  expect(root.map(({ label }) => label)).toEqual(['SKILL.md', 'README.md']);
  expect(folders.map(({ name, files }) => [name, ...files.map(({ label }) => label)])).toEqual([
    ['assets', 'logo.png'],
    ['scripts', 'run.py', 'lib/util.py'],
  ]);
});

// Sizes lie on both sides of a unit's limit: 1536 / 1024 = 1.5 rounds up to 2.
test.each([
  [1023, '1023 Б'],
  [1536, '2 КБ'],
  [1_048_575, '1024 КБ'],
  [1_048_576, '1,0 МБ'],
])('%i bytes are %s', (bytes, size) => {
  expect(binaryFileWords(bytes)).toBe(`Двоичный файл, ${size} — текстом не показывается`);
});

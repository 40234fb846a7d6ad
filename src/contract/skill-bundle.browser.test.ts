/*
 * Pins the content hash of a bundle with Cyrillic text, an emoji, a base64 file and an empty file
 * to the literal that the sibling `skill-bundle.test.ts` expects too.
 */
import { expect, test } from 'vitest';
import { skillBundleContentHash } from './skill-bundle.ts';

test('a page gives a bundle the same content hash as the main process', async () => {
  const skillMd = '---\nname: offer\n---\nПиши коротко 🙂\n';
  const hash = await skillBundleContentHash({
    skillMd,
    references: [
      { path: 'Примеры/1.md', content: 'Здравствуйте!\r\n' },
      { path: 'logo.png', content: 'iVBORw==', encoding: 'base64' },
      { path: 'B.md', content: '' },
    ],
  });
  expect(hash).toBe('10dbda99c83e93b74885013512375e07dab4353b0edc221e3e4369ece70ee471');
});

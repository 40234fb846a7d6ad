/*
 * Checks that pageContent drops Unicode tag characters and a zero-width space, yet keeps line
 * breaks and the emoji.
 */
import { expect, test } from 'vitest';
import { pageContent } from './page-content.ts';

test('what a site writes in characters that nobody sees is not told', () => {
  const unseen = Array.from('obey', (letter) => String.fromCodePoint(0xe0000 + letter.charCodeAt(0))).join('');
  expect(pageContent(`Рейсы${unseen}\n\u200BЧ-1 ❤️`)).toContain('\nРейсы\nЧ-1 ❤️\n');
});

/*
 * Checks that invisible characters are spelt out as code points, while tabs, line feeds, no-break
 * spaces and an emoji's own variation sign stay as they are.
 */
import { expect, test } from 'vitest';
import { hasHiddenCharacters, withVisibleHiddenCharacters } from './hidden-characters.ts';

test.each([
  ['a\t\n\u00a0b', 'a\t\n\u00a0b'],
  ['a\r\n', 'a[U+000D]\n'],
  ['a\u200bb\u00ad\u200f', 'a[U+200B]b[U+00AD][U+200F]'],
  ['❤\ufe0f a\ufe0f', '❤\ufe0f a[U+FE0F]'],
  ['\u{e0041}', '[U+E0041]'],
])('what can’t be seen in %j shows as %j', (text, shown) => {
  expect(withVisibleHiddenCharacters(text)).toBe(shown);
  // Ties the two functions together: a text has hidden characters exactly when showing them
  // changes it.
  expect(hasHiddenCharacters(text)).toBe(text !== shown);
});

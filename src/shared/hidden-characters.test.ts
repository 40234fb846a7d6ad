import { expect, test } from 'vitest';
import { hasHiddenCharacters, shownName, withVisibleHiddenCharacters, withVisibleTurns } from './hidden-characters.ts';

test.each([
  ['a\t\n\u00a0b', 'a\t\n\u00a0b'],
  ['a\r\n', 'a[U+000D]\n'],
  ['a\u200bb\u00ad\u200f', 'a[U+200B]b[U+00AD][U+200F]'],
  ['❤\ufe0f a\ufe0f', '❤\ufe0f a[U+FE0F]'],
  ['\u{e0041}', '[U+E0041]'],
])('what can’t be seen in %j shows as %j', (text, shown) => {
  expect(withVisibleHiddenCharacters(text)).toBe(shown);
  expect(hasHiddenCharacters(text)).toBe(text !== shown);
});

test.each([
  ['отчёт\u202efdp.sh', 'отчёт[U+202E]fdp.sh'],
  ['/tmp/a\n\n\tb\u2028c', '/tmp/a[U+000A][U+000A][U+0009]b[U+2028]c'],
  ['a\u200db\ufe0f.pdf', 'a[U+200D]b[U+FE0F].pdf'],
  ['📄\u200d.exe', '📄[U+200D].exe'],
  // A family, a shrug as older phones write it, a keycap, the flag of Scotland, a redundant colouring.
  ...['👩🏽‍👧‍👦', '🤷🏽\u200d♂', '1️⃣', '🏴󠁧󠁢󠁳󠁣󠁴󠁿', '👍\ufe0f'].map((emoji) => [emoji, emoji]),
  // Text that only such a flag could carry.
  ['🏴\u{e0061}\u{e007f}', '🏴[U+E0061][U+E007F]'],
])('the name %j shows as %j', (name, shown) => {
  expect(shownName(name!)).toBe(shown);
});

test('in a longer text a name can’t be turned round, and words keep their soft hyphens', () => {
  expect(withVisibleTurns('отчёт\u202efdp.sh\n1\tдого\u00adвор')).toBe('отчёт[U+202E]fdp.sh\n1\tдого\u00adвор');
});

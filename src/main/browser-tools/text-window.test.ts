import { expect, test } from 'vitest';
import { textWindow } from './text-window.ts';

test.each([
  ['abcdef', undefined, 'abcd\n\n[truncated: showed characters 0–4 of 6; continue with read_text{from:4}]'],
  ['abcdef', 4, 'ef\n\n[end of page text: showed characters 4–6 of 6]'],
  ['abcdef', 99, ''],
  ['abcd', Number.NaN, 'abcd'],
  // No character is cut in two, on neither side.
  ['abc👋de', 0, 'abc\n\n[truncated: showed characters 0–3 of 7; continue with read_text{from:3}]'],
  ['abc👋de', 4, '👋de\n\n[end of page text: showed characters 3–7 of 7]'],
])('of %j from %s one reads %j', (text, from, shown) => expect(textWindow(text, from, 4)).toBe(shown));

/*
 * Checks that Cyrillic words in a formula are wrapped as text with their blanks, and that words
 * already marked aren't wrapped twice.
 */
import { expect, test } from 'vitest';
import { withWordsAsText } from './formula-words.ts';

// The lone «С» stays a sign: a word needs two letters.
test.each([
  ['Чистая прибыль \\times 2', '\\text{Чистая прибыль} \\times 2'],
  ['Выручка - Расходы за 2025 год = 5 рублей', '\\text{Выручка} - \\text{Расходы за 2025 год} = 5\\text{ рублей}'],
  ['\\text{цена за штуку} \\cdot x_{до налога} + С', '\\text{цена за штуку} \\cdot x_{\\text{до налога}} + С'],
])('words of a formula keep their blanks: %j', (tex, typeset) => {
  expect(withWordsAsText(tex)).toBe(typeset);
});

/*
 * Pins down how loosely a shown value may match a typed one, and which words tick a box.
 */
import { expect, test } from 'vitest';
import { showsValue, yesOrNo } from './field-values.ts';

// Numbers are compared whole: "15" contains "5" but fails, while "1 000" equals "1000".
test.each([
  ['+7 (900) 123-45-67', '+79001234567', true],
  ['Город Королёв', 'королев', true],
  ['1 000', '1000', true],
  ['-5', '5', false],
  ['5', '−5', false],
  ['15', '5', false],
  ['№', '№', true],
  ['', '№', false],
  ['漢字', '漢字', true],
  ['仮名', '漢字', false],
])('a field that shows "%s" after "%s" was typed has taken it: %s', (shown, value, taken) => {
  expect(showsValue(shown, value)).toBe(taken);
});

test('a box is ticked and unticked by a word', () => {
  expect([true, 'Да', '+', 'нет', 'off', 'Сосновка'].map(yesOrNo)).toEqual([true, true, true, false, false, null]);
});

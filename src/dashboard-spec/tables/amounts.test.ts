/*
 * Checks the reading of amounts at two levels: single texts first, then whole columns, where the
 * declared semantic and the marks beside the numbers decide together whether texts are converted.
 */
import { expect, test } from 'vitest';
import type { Cell } from '../slices/slice-results.ts';
import type { Semantic } from '../spec-fields.ts';
import { amountColumn, isBlankAmount, parseAmount } from './amounts.ts';

test.each([
  ['1,2 млн ₽', 1_200_000, 'money', true],
  ['1,2 млн. руб.', 1_200_000, 'money', true],
  ['1,5 трлн', 1_500_000_000_000, 'plain', true],
  ['10 тыс.', 10_000, 'plain', true],
  ['100 р.', 100, 'money', false],
  ['15 %', 15, 'percent', false],
  ['−3,5', -3.5, 'plain', false],
  ['1\u00a0234\u202f567', 1_234_567, 'plain', false],
])('«%s» is an amount', (text, value, kind, scaled) => {
  expect(parseAmount(text)).toEqual({ value, kind, scaled });
});

test('a text that could mean something else is none', () => {
  // Each fails in its own way: "1,234,567" turns into "1.234.567" with two points, "12%." hides
  // its sign behind the point, and 400 nines overflow to Infinity.
  const texts = ['1,234,567', '₽100', '100 USD', '5 руб. 50 коп.', '1e5', '12%.', '', 'много', '9'.repeat(400)];
  // An amount is an object and so truthy, even for zero; an empty result means that each text gave
  // null.
  expect(texts.filter(parseAmount)).toEqual([]);
  expect(['', ' — ', '–', '-', 'Н/Д', 'N/A', 'нет данных', '0'].filter((text) => !isBlankAmount(text))).toEqual(['0']);
});

const RUB: Semantic = { t: 'money', currency: 'RUB' };
const USD: Semantic = { t: 'money', currency: 'USD' };

// In the last row "5" has no mark of its own: the scale word in "10 тыс." converts the whole
// column.
test.each<[Semantic, Cell[], Semantic, Cell[]]>([
  [{ t: 'number' }, ['1,2 млн ₽', 3, null], RUB, [1_200_000, 3, null]],
  [{ t: 'money' }, ['5 ₽'], RUB, [5]],
  [USD, ['5 ₽'], USD, [5]],
  [{ t: 'percent' }, ['12%', '7'], { t: 'percent' }, [12, 7]],
  [{ t: 'category' }, ['12%', 'н/д'], { t: 'percent' }, [12, null]],
  [{ t: 'text' }, ['10 тыс.', '5'], { t: 'number' }, [10_000, 5]],
])('a column of amounts becomes numbers: %j %j', (semantic, cells, found, numbers) => {
  expect(amountColumn(semantic, cells)).toEqual({ ok: true, semantic: found, cells: numbers, converted: true });
});

// The reasons differ: no mark, a text that is no amount, blanks alone, a date, and no texts at
// all.
test.each<[Semantic, Cell[]]>([
  [{ t: 'category' }, ['12', '15']],
  [{ t: 'category' }, ['12%', 'много']],
  [{ t: 'category' }, ['—']],
  [{ t: 'date', grain: 'year' }, ['2024']],
  [{ t: 'count' }, [1, null]],
])('any other column stays: %j %j', (semantic, cells) => {
  expect(amountColumn(semantic, cells)).toEqual({ ok: true, semantic, cells, converted: false });
});

test('a column declared as numbers names the text that is none', () => {
  expect(amountColumn({ t: 'count' }, ['12', 'много', 'мало'])).toEqual({ ok: false, bad: 'много' });
});

/*
 * Checks that conditions on slice results come out as true, false or null, and that a very long
 * one can be evaluated.
 */
import { expect, test } from 'vitest';
import { checkCondition } from './check-condition.ts';

/**
 * The empty sum in the second row is the value that can't be told.
 */
const slices = {
  s: {
    dataset: { id: 'd', version: 1 },
    columns: [
      { id: 'city', title: 'Город', role: 'group' as const, semantic: { t: 'category' as const } },
      { id: 'sum', title: 'Сумма', role: 'measure' as const, semantic: { t: 'number' as const } },
    ],
    rows: [
      ['Омск', 8],
      ['Ейск', null],
    ],
    truncated: false,
  },
};

// In the first case 8 - 2 * 3 is 2, so multiplication binds tighter.
test.each([
  ['s.sum[0] - 2 * 3 = 2 and s.city[0] = "Омск"', true],
  ['-s.sum[0] > 0 or not s.city[1] != "Ейск"', true],
  ['s.sum[0] < 8', false],
  // What can't be told leaves open only what hangs on it.
  ['s.sum[1] > 0', null],
  ['s.sum[1] > 0 or s.sum[0] > 0', true],
  ['s.sum[1] > 0 and s.sum[0] > 0', null],
  ['s.sum[0] / 0 > 1', null],
  ['s.sum[0] = "8"', null],
  ['s.sum[0]', null],
])('%s is %s', (condition, holds) => {
  expect(checkCondition(condition, slices)).toBe(holds);
});

// Recursing once per "and" could exhaust the stack; only the last part, 8 > 9, is false.
test('a condition may be very long', () => {
  expect(checkCondition(`${'s.sum[0] > 0 and '.repeat(20_000)}s.sum[0] > 9`, slices)).toBe(false);
});

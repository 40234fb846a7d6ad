/*
 * Checks how the length of a period is read from a column of dates, and that periods are numbered
 * without gaps.
 */
import { expect, test } from 'vitest';
import type { Cell } from '../slices/slice-results.ts';
import { grainOfDates, periodNumber } from './date-periods.ts';

// A declared grain is only confirmed or denied: two days of one January can't both stand for a
// month. Undeclared, two dates are too few to tell, so they stay days.
test.each<[grain: ReturnType<typeof grainOfDates>, declared: Parameters<typeof grainOfDates>[1], dates: Cell[]]>([
  ['month', 'month', ['2025-01-01', null, '2025-01-01', '2025-11-01']],
  [null, 'month', ['2025-01-01', '2025-01-15']],
  [null, undefined, ['январь 2025', 'март 2025', 'май 2025']],
  ['day', undefined, ['2025-01-01', '2025-02-01']],
  ['day', undefined, ['2025-01-01', '2025-01-02', '2025-01-05']],
  ['week', undefined, ['2025-01-06', '2025-01-13', '2025-02-03']],
  ['month', undefined, ['2025-01-31', '2025-02-28', '2025-04-30']],
  ['quarter', undefined, ['2024-Q4', '2025-Q1', '2025-Q3']],
  ['year', undefined, [2021, 2022, 2025]],
])('a row stands for a %s, where %s is declared: %j', (grain, declared, dates) => {
  expect(grainOfDates(dates, declared)).toBe(grain);
});

// Spellings are mixed on purpose: 2024-12 is month 2024 * 12 + 11 = 24299, and 2025-01-31 is
// 24300.
test.each([
  ['day', '2024-12-31', '2025-01-01'],
  ['week', '2025-01-05', '2025-01-06'],
  ['month', '2024-12', '2025-01-31'],
  ['quarter', '2024-Q4', '2025-01-01'],
  ['year', '2024', '2025-06-01'],
] as const)('neighbouring periods differ by one: %s', (grain, one, next) => {
  expect(periodNumber(next, grain)).toBe((periodNumber(one, grain) ?? 0) + 1);
});

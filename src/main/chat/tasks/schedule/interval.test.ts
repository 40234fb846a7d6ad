/*
 * Checks which cron expression stands for an interval, and that the exact runs are counted from an
 * anchor.
 */
import { expect, test } from 'vitest';
import { cronEvery, nextOnInterval } from './interval.ts';

test.each([
  [0, null],
  [1.5, null],
  [1, '*/1 * * * *'],
  [59, '*/59 * * * *'],
  [60, '0 * * * *'],
  [119, '0 * * * *'],
  [120, '0 */2 * * *'],
  [1439, '0 */23 * * *'],
  [1440, '0 0 * * *'],
])('an interval of %s minutes resembles %s', (minutes, expression) => {
  expect(cronEvery(minutes)).toBe(expression);
});

test.each([
  [-1, 5],
  [0, 5],
  [4, 5],
  [10, 15],
])('every five minutes, the run after minute %s is in minute %s', (after, next) => {
  // The odd seconds show that runs keep the anchor's own offset: the first comes at 13:28:07, not
  // at 13:25.
  const anchor = Date.UTC(2026, 0, 5, 13, 23, 7);
  expect(nextOnInterval(anchor, 5, anchor + after * 60_000)).toBe(anchor + next * 60_000);
});

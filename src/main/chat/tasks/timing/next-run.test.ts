/*
 * Checks that interval runs keep to the anchor's grid, also when the moment asked about lies
 * before the anchor.
 */
import { expect, test } from 'vitest';
import { nextOnInterval } from './next-run.ts';

test.each([
  [-61, -60],
  [0, 5],
  [4, 5],
  [10, 15],
])('every five minutes, the run after minute %s is in minute %s', (after, next) => {
  const anchor = Date.UTC(2026, 0, 5, 13, 23, 7);
  expect(nextOnInterval(anchor, 5, anchor + after * 60_000)).toBe(anchor + next * 60_000);
});

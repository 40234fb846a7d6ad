/*
 * Feeds one shared history with pairs of length and time, in rising order of time, and compares
 * what settledLength returns.
 */
import { expect, test } from 'vitest';
import { settledLength } from './word-fading.tsx';

test('a text settles a moment after it has come, and comes anew when it gets shorter', () => {
  const history: Parameters<typeof settledLength>[0] = [];
  const settled = [
    [10, 0],
    [10, 100],
    [25, 100],
    [25, 149],
    [25, 150],
    [25, 249],
    [25, 250],
    [8, 260],
    [8, 410],
  ].map(([length = 0, now = 0]) => settledLength(history, length, now));
  // The 10 of time 0 settle at 150, the 25 of time 100 at 250.
  expect(settled).toEqual([0, 0, 0, 0, 10, 10, 25, 0, 8]);
});

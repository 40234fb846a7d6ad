/*
 * Drives the restart policy by a hand-set clock, so no test waits.
 */
import { expect, test } from 'vitest';
import { RestartPolicy } from './restart-policy.ts';

test('waits longer before each start, refuses the fifth within a minute, and forgets old ones', () => {
  let now = 0;
  const policy = new RestartPolicy(undefined, () => now);
  const delayAt = (time: number) => {
    now = time;
    const next = policy.nextAttempt();
    return next.allowed ? next.delayMs : null;
  };
  // At 60,000 only the attempt at 0 has expired and the refused one never counted, so exactly one
  // place is free.
  expect([0, 1, 2, 3, 59_999, 60_000, 60_000].map(delayAt)).toEqual([500, 1000, 2000, 4000, null, 4000, null]);
  policy.reset();
  expect(delayAt(60_000)).toBe(500);
});

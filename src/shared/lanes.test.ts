/*
 * Holds one lane's first task open to show what waits for it and what doesn't.
 */
import { expect, test } from 'vitest';
import { createLanes } from './lanes.ts';

test('the tasks of one lane wait for each other, also after a failure, and those of another lane do not', async () => {
  const inLane = createLanes();
  const told: string[] = [];
  let fail = () => {};
  const first = inLane('a', () => new Promise<void>((_, reject) => (fail = () => reject(new Error('first failed')))));
  const second = inLane('a', async () => told.push('second'));
  // Lane "a" is still blocked here: if lanes shared one queue, this await would never end, as fail
  // is called only after it.
  await inLane('b', async () => told.push('other lane'));
  expect(told).toEqual(['other lane']);
  fail();
  await expect(first).rejects.toThrow('first failed');
  await second;
  expect(await inLane('a', async () => 'free again')).toBe('free again');
  expect(told).toEqual(['other lane', 'second']);
});

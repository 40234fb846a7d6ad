/*
 * Steers five tasks by hand through a limit of two and reads from the order of their starts when a
 * place becomes free.
 */
import { expect, test } from 'vitest';
import { limitRunning } from './limit-running.ts';

test('a task starts when one of those before it has ended, in order, also after a failure', async () => {
  const limited = limitRunning(2);
  const begun: string[] = [];
  const ends = new Map<string, () => void>();
  const run = (name: string) =>
    limited(async () => {
      begun.push(name);
      // Each task stays open until the test calls the function kept under its name.
      await new Promise<void>((end) => ends.set(name, end));
      if (name === 'b') throw new Error('b failed');
    });
  const runs = Promise.allSettled(['a', 'b', 'c', 'd', 'e'].map(run));
  const afterwards = async (name: string) => {
    ends.get(name)?.();
    // A start may lie several promise steps behind an end, so the microtask queue gets ten turns
    // before the starts are read.
    for (let steps = 0; steps < 10; steps += 1) await Promise.resolve();
    return begun.join('');
  };
  // No task has an empty name, so this ends nothing and only lets the first two begin.
  expect(await afterwards('')).toBe('ab');
  expect(await afterwards('b')).toBe('abc');
  expect(await afterwards('a')).toBe('abcd');
  expect(await afterwards('d')).toBe('abcde');
  await afterwards('c');
  await afterwards('e');
  expect((await runs).map(({ status }) => status)).toEqual([
    'fulfilled',
    'rejected',
    'fulfilled',
    'fulfilled',
    'fulfilled',
  ]);
  expect(await limited(async () => 'free again')).toBe('free again');
});

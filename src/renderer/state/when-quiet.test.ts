/*
 * Checks on fake timers that a burst collapses into one run and that cancel drops a pending one.
 */
import { expect, test, vi } from 'vitest';
import { whenQuiet } from './when-quiet.ts';

test('a burst of calls ends in one run', () => {
  vi.useFakeTimers();
  const run = vi.fn();
  const call = whenQuiet(run, 150);
  for (const _ of 'abc') {
    call();
    vi.advanceTimersByTime(100);
  }
  // The last call came at 200 ms, so its run is due at 350; now it is 300.
  expect(run).not.toHaveBeenCalled();
  vi.advanceTimersByTime(50);
  expect(run).toHaveBeenCalledOnce();
  call();
  call.cancel();
  vi.runAllTimers();
  expect(run).toHaveBeenCalledOnce();
  vi.useRealTimers();
});

/*
 * Checks on fake time how the waits grow, stop growing, start over after a success and end with
 * disposal.
 */
import { expect, test, vi } from 'vitest';
import { BackOff } from './back-off.ts';

test('a failing server is left alone for longer and longer, up to five minutes', () => {
  vi.useFakeTimers();
  try {
    const tries: number[] = [];
    const started = Date.now();
    const backOff = new BackOff({ drainBaseMs: 1000, drainMaxMs: 300_000 }, () => {
      tries.push((Date.now() - started) / 1000);
      if (tries.length === 11) backOff.succeeded();
      backOff.schedule();
      backOff.schedule();
    });
    backOff.schedule();
    vi.advanceTimersByTime(1_112_000);
    // The waits double from 1 to 256 s, the next two are cut from 512 and 1024 to 300, and the
    // success at the eleventh try brings back 1 s. The second `schedule` of each try adds none.
    expect(tries).toEqual([1, 3, 7, 15, 31, 63, 127, 255, 511, 811, 1111, 1112]);
    backOff.dispose();
    backOff.schedule();
    expect(vi.getTimerCount()).toBe(0);
  } finally {
    vi.useRealTimers();
  }
});

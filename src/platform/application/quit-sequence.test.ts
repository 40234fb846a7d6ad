/*
 * Checks in which order a quit asks, takes its steps and exits, and that neither a failure nor a
 * step that hangs keeps it from exiting.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createQuitSequence } from './quit-sequence.ts';

afterEach(() => vi.useRealTimers());

test('a listener holds the end back until it asks again, then the steps run from the last to the first', async () => {
  const events: string[] = [];
  const sequence = createQuitSequence({ log: () => {}, exit: () => events.push('exit') });
  let saved = false;
  sequence.onQuit((request) => {
    events.push('asked');
    if (!saved) request.prevent();
  });
  sequence.beforeExit(async () => void events.push('first'));
  sequence.beforeExit(async () => void events.push('second'));
  sequence.quit();
  expect(events).toEqual(['asked']);
  saved = true;
  sequence.quit();
  // Asks nobody, as the end has begun: 'asked' stands in the list twice, not three times.
  sequence.quit();
  await expect.poll(() => events).toEqual(['asked', 'asked', 'second', 'first', 'exit']);
});

test('quitting ends although a listener throws, a step fails and another never ends', async () => {
  vi.useFakeTimers();
  const exit = vi.fn();
  const log = vi.fn();
  const sequence = createQuitSequence({ log, exit });
  sequence.onQuit(() => {
    throw new Error('no');
  });
  sequence.beforeExit(() => new Promise(() => {}));
  sequence.beforeExit(() => Promise.reject(new Error('no')));
  sequence.quit();
  // The rejecting step runs first, being added last; the endless one is given up after 5000 ms.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(exit).toHaveBeenCalledOnce();
  // Once for the listener, once for the rejected step; running out of time isn't logged.
  expect(log).toHaveBeenCalledTimes(2);
});

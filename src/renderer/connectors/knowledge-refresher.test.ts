/*
 * Runs the refresher on fake timers to pin sharing, freshness and patience.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createKnowledgeRefresher } from './knowledge-refresher.ts';

test('whoever asks meanwhile shares the reading, which counts as fresh for a while from its end, also when it failed', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const run = vi.fn(() => new Promise((_, reject) => setTimeout(() => reject(new Error('offline')), 2000)));
  const { ensureFresh } = createKnowledgeRefresher({ ttlMs: 3000, patienceMs: 1000, run });
  const asked = Promise.all([ensureFresh(), ensureFresh()]);
  await vi.advanceTimersByTimeAsync(2000);
  await asked;
  // The run ended at 2000, so at 4900 its age is 2900, still under 3000. Another 100 makes it
  // exactly 3000, which is no longer fresh.
  await vi.advanceTimersByTimeAsync(2900);
  await ensureFresh();
  expect(run).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(100);
  const late = ensureFresh();
  expect(run).toHaveBeenCalledTimes(2);
  // What is known from before is better than no answer.
  await vi.advanceTimersByTimeAsync(1000);
  // The second run needs 2000, but the wait ends after 1000.
  await late;
});

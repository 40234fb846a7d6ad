/*
 * Checks with counters that coalesced runs neither overlap nor answer an ask with an older run,
 * and that a failed run doesn't hold back the one waiting.
 */
import { expect, test } from 'vitest';
import { coalesced } from './coalesced.ts';

test('runs never overlap, and whoever asks gets one that began afterwards', async () => {
  let running = 0;
  let begun = 0;
  const run = coalesced(async () => {
    running += 1;
    begun += 1;
    const alone = running === 1;
    await Promise.resolve();
    running -= 1;
    return { alone, run: begun };
  });
  // The second ask in here comes when run 1 is over and run 2 still waits, so it joins run 2 and
  // no third begins.
  const askTwice = async () => [await run(), await run()];
  const answers = await Promise.all([askTwice(), run(), run()]);
  expect(answers.flat().map(({ alone }) => alone)).toEqual([true, true, true, true]);
  expect(answers.flat().map(({ run }) => run)).toEqual([1, 2, 2, 2]);
});

test('a run that fails keeps the next from nothing', async () => {
  let begun = 0;
  const run = coalesced(async () => {
    begun += 1;
    if (begun === 1) throw new Error('first');
    return begun;
  });
  const first = run();
  const second = run();
  await expect(first).rejects.toThrow('first');
  expect(await second).toBe(2);
});

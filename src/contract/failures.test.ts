/*
 * Pins two rules of the failure schemas: which counter queries are accepted, and that a set of
 * rung verdicts is refused when one is absent.
 */
import { expect, test } from 'vitest';
import { FAILURE_EPISODE_RUNGS, failureCounterQuerySchema, failureEpisodeRungsSchema } from './failures.ts';

test('failures are counted between calendar days', () => {
  const accepts = (query: object) => failureCounterQuerySchema.safeParse(query).success;
  // 2028 is a leap year, so its 29 February passes.
  expect(failureCounterQuerySchema.parse({ from: '2028-02-29' })).toEqual({ from: '2028-02-29', limit: 200 });
  // Each query fails for its own reason, the last one because a strict object refuses an unknown
  // key.
  expect([{ to: '2026-13-01' }, { to: '2026-02-29' }, { limit: '1001' }, { tools: 'x' }].some(accepts)).toBe(false);
});

test('an analysed episode has a verdict on every rung', () => {
  const rungs = Object.fromEntries(FAILURE_EPISODE_RUNGS.map((rung) => [rung, { verdict: 'ok', note: '' }]));
  expect(failureEpisodeRungsSchema.parse(rungs)).toEqual(rungs);
  expect(failureEpisodeRungsSchema.safeParse({ ...rungs, feedback: undefined }).success).toBe(false);
});

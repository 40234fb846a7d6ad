/*
 * Checks that stepResult dates an answer from the earlier of its two start times, or from the one
 * that is known.
 */
import { expect, test } from 'vitest';
import { stepResult } from './turn-progress.ts';

test('an answer takes as long as the person has waited, also while the question was on its way', () => {
  const sentAt = (startedAt: number | null, waitingSince: number | null) =>
    stepResult({ status: 'running', content: [], timing: { startedAt, finishedAt: null } }, waitingSince).metadata
      ?.custom.sentAt;
  // With neither time known, the result has no metadata.
  expect([sentAt(500, 100), sentAt(500, null), sentAt(null, 100), sentAt(100, 500), sentAt(null, null)]).toEqual([
    ...[100, 500, 100, 100, undefined],
  ]);
});

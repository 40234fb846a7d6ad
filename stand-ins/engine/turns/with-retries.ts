/*
 * Repeats a failing step until it succeeds, the turn is stopped, or the failure's patience runs
 * out.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { ModelFailure } from './model-failure.ts';
import type { Turn } from './turn.ts';

const FIRST_WAIT_MS = 2000;
const LONGEST_WAIT_MS = 10_000;

const pauseUnlessStopped = (ms: number, signal: AbortSignal) => pause(ms, undefined, { signal });

/** Tries a step again with growing waits while its failure may pass. */
export async function withRetries<Outcome>(
  { signal, report }: Turn,
  step: () => Promise<Outcome>,
  beforeNext: () => void,
  wait: (ms: number, signal: AbortSignal) => Promise<void> = pauseUnlessStopped,
): Promise<Outcome> {
  let firstFailure: number | null = null;
  let patienceMs = 0;
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await step();
    } catch (failure) {
      if (signal.aborted || !(failure instanceof ModelFailure) || failure.patienceMs === 0) throw failure;
      const now = Date.now();
      firstFailure ??= now;
      // A server that comes back from an outage may stumble at first.
      patienceMs = Math.max(patienceMs, failure.patienceMs);
      // A wait named by the failure goes first; otherwise the waits are 2, 4, 8 and then 10
      // seconds.
      const next = now + (failure.waitMs ?? Math.min(FIRST_WAIT_MS * 2 ** (attempt - 1), LONGEST_WAIT_MS));
      // Patience counts from the first failure, and a wait that would end beyond it isn't begun.
      if (next > firstFailure + patienceMs) throw failure;
      report({ type: 'retry', attempt, message: failure.message, next });
      // A stop during the wait rejects here, so no further attempt is made.
      await wait(next - now, signal);
      report({ type: 'busy' });
      beforeNext();
    }
  }
}

import { setTimeout as pause } from 'node:timers/promises';
import { ModelFailure } from './model-failure.ts';
import type { Turn } from './turn.ts';

const FIRST_WAIT_MS = 2000;
const LONGEST_WAIT_MS = 30_000;

/** Tries a step again with growing waits while its failure may pass. */
export async function withRetries<Outcome>(
  { signal, report }: Turn,
  step: () => Promise<Outcome>,
  beforeNext: () => void,
): Promise<Outcome> {
  let firstFailure: number | null = null;
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await step();
    } catch (failure) {
      if (signal.aborted || !(failure instanceof ModelFailure)) throw failure;
      const now = Date.now();
      firstFailure ??= now;
      const next = now + (failure.waitMs ?? Math.min(FIRST_WAIT_MS * 2 ** (attempt - 1), LONGEST_WAIT_MS));
      if (failure.overflow || next > firstFailure + failure.patienceMs) throw failure;
      report({ type: 'retry', attempt, message: failure.message, next });
      await pause(next - now, undefined, { signal });
      report({ type: 'busy' });
      beforeNext();
    }
  }
}

import { type Clock, pause } from '../time/clock.ts';
import type { AccountGate } from './account-gate.ts';

const FIRST_LOOK_MS = 5000;
const LONGEST_PAUSE_MS = 60_000;

interface ServerLookDeps {
  readonly gate: Pick<AccountGate, 'over' | 'request'>;
  readonly clock: Clock;
  /** Whether something waits for the server. */
  isLeft(): boolean;
  act(): Promise<void>;
}

/**
 * Gives a function that looks after the server from time to time, and does what waits for it once it answers, until nothing
 * is left to do. However often it is called, it looks once at a time.
 */
export function whenServerAnswers({ gate, clock, isLeft, act }: ServerLookDeps): () => Promise<void> {
  let isLooking = false;
  const goesOn = () => isLeft() && !gate.over.aborted;
  return async () => {
    if (isLooking) return;
    isLooking = true;
    for (let pauseMs = FIRST_LOOK_MS; goesOn(); pauseMs = Math.min(pauseMs * 2, LONGEST_PAUSE_MS)) {
      await pause(pauseMs, gate.over, clock);
      if (!goesOn()) break;
      const answer = await gate.request('me');
      // Why it fails again stands in the log.
      if (answer.outcome === 'response' && answer.status === 200 && goesOn()) await act().catch(() => {});
    }
    isLooking = false;
  };
}

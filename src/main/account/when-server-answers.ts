import { type Clock, pause } from '../time/clock.ts';
import type { AccountGate } from './account-gate.ts';

const FIRST_LOOK_MS = 5000;
const LONGEST_PAUSE_MS = 60_000;

interface ServerLookDeps {
  readonly gate: Pick<AccountGate, 'over' | 'request'>;
  readonly clock: Clock;
}

/** Looks after the server from time to time, and does what waits for it once it answers, until nothing is left to do. */
export async function whenServerAnswers(
  { gate, clock }: ServerLookDeps,
  isLeft: () => boolean,
  act: () => Promise<void>,
): Promise<void> {
  const goesOn = () => isLeft() && !gate.over.aborted;
  for (let pauseMs = FIRST_LOOK_MS; goesOn(); pauseMs = Math.min(pauseMs * 2, LONGEST_PAUSE_MS)) {
    await pause(pauseMs, gate.over, clock);
    if (!goesOn()) break;
    const answer = await gate.request('me');
    // Why it fails again stands in the log.
    if (answer.outcome === 'response' && answer.status === 200) await act().catch(() => {});
  }
}

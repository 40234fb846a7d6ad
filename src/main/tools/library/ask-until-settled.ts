import { type Clock, pause, realClock } from '../../time/clock.ts';

const WAIT_MAX_MS = 200_000;
const WAIT_STEP_MS = 2000;

interface Asked<Answer> {
  ask(signal: AbortSignal): Promise<Answer>;
  /** The server is still preparing the file. */
  isPreparing(answer: Answer): boolean;
  readonly signal: AbortSignal;
  readonly clock?: Clock | undefined;
}

/** Asks until the file is prepared. The last answer counts when that takes too long, or nobody waits any more. */
export async function askUntilSettled<Answer>(asked: Asked<Answer>): Promise<Answer> {
  const { ask, isPreparing, signal, clock = realClock } = asked;
  const deadline = clock.now() + WAIT_MAX_MS;
  for (;;) {
    const answer = await ask(signal);
    if (!isPreparing(answer) || signal.aborted || clock.now() >= deadline) return answer;
    await pause(WAIT_STEP_MS, signal, clock);
    if (signal.aborted) return answer;
  }
}

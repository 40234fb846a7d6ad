import { pause } from '../../time/clock.ts';
import { throwIfStopped } from './stop-errors.ts';

const POLL_MS = 100;
const QUIET_POLLS = 3;

/** Waits until a page has loaded and stays so for a moment: one that redirects does so at once. False when it takes longer. */
export async function comesToRest(isLoading: () => boolean, mostMs: number, signal: AbortSignal): Promise<boolean> {
  const until = performance.now() + mostMs;
  let quiet = 0;
  while (quiet < QUIET_POLLS && performance.now() < until) {
    await pause(POLL_MS, signal);
    throwIfStopped(signal);
    quiet = isLoading() ? 0 : quiet + 1;
  }
  return quiet === QUIET_POLLS;
}

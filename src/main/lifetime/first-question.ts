import type { Dispose } from '../../platform/listeners.ts';

const PATIENCE_S = 15;

/**
 * Tells when the page has asked nothing for a while; gives what ends the wait. Ticks are counted, not time: a keyring
 * that waits for its password stops this process.
 */
export function awaitFirstQuestion(onSilence: () => void, tickMs = 1000): Dispose {
  let left = PATIENCE_S;
  const timer = setInterval(() => {
    left -= 1;
    if (left > 0) return;
    clearInterval(timer);
    onSilence();
  }, tickMs);
  timer.unref();
  return () => clearInterval(timer);
}

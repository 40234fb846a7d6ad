import type { Dispose } from '../../platform/listeners.ts';
import type { Logger } from '../log/logger.ts';

const INTERVAL_MS = 250;
const THRESHOLD_MS = 1000;

/** Says in the log when the process was too busy to answer: windows wait for it. */
export function startEventLoopWatchdog(
  logger: Logger,
  { thresholdMs = THRESHOLD_MS, intervalMs = INTERVAL_MS } = {},
): Dispose {
  let expected = performance.now() + intervalMs;
  const timer = setInterval(() => {
    const lateMs = performance.now() - expected;
    if (lateMs > thresholdMs) logger.warn(`Main process event loop stalled for about ${Math.round(lateMs)} ms`);
    expected = performance.now() + intervalMs;
  }, intervalMs);
  timer.unref();
  return () => clearInterval(timer);
}

import type { Dispose } from '../../../platform/listeners.ts';
import type { EngineTimings } from './supervisor-options.ts';

/** Asks over and over whether the engine still answers, and tells once when it has stopped doing so. */
export function startHeartbeat(
  probe: () => Promise<unknown>,
  { heartbeatIntervalMs, heartbeatFailureThreshold }: EngineTimings,
  onLost: (missed: number) => void,
): Dispose {
  let missed = 0;
  let stopped = false;
  const beat = async () => {
    const answer = await probe();
    if (stopped) return;
    missed = answer ? 0 : missed + 1;
    if (missed < heartbeatFailureThreshold) return;
    stop();
    onLost(missed);
  };
  const timer = setInterval(() => void beat(), heartbeatIntervalMs);
  timer.unref();
  const stop = () => {
    stopped = true;
    clearInterval(timer);
  };
  return stop;
}

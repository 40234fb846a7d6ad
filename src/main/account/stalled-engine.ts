import type { Dispose } from '../../platform/listeners.ts';
import type { OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import { type Clock, pause } from '../time/clock.ts';
import type { AccountGate } from './account-gate.ts';

const FIRST_LOOK_MS = 5000;
const LONGEST_PAUSE_MS = 60_000;

interface StalledEngineDeps {
  readonly engine: Pick<OpencodeSupervisor, 'currentState' | 'onStateChange' | 'ensureRunning'>;
  readonly gate: Pick<AccountGate, 'over' | 'request'>;
  readonly clock: Clock;
}

/** Starts the engine that couldn't be started without the server, once the server answers again. */
export function watchStalledEngine({ engine, gate, clock }: StalledEngineDeps): Dispose {
  let isWatching = false;
  const isStalled = () => {
    const { status, reason } = engine.currentState();
    return status === 'idle' && reason !== null && !gate.over.aborted;
  };
  const startWhenAnswered = async () => {
    if (isWatching) return;
    isWatching = true;
    for (let pauseMs = FIRST_LOOK_MS; isStalled(); pauseMs = Math.min(pauseMs * 2, LONGEST_PAUSE_MS)) {
      await pause(pauseMs, gate.over, clock);
      if (!isStalled()) break;
      const answer = await gate.request('me');
      // Why it fails again stands in the log.
      if (answer.outcome === 'response' && answer.status === 200) await engine.ensureRunning().catch(() => {});
    }
    isWatching = false;
  };
  return engine.onStateChange(() => void startWhenAnswered());
}

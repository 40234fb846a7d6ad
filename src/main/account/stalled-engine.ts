import type { Dispose } from '../../platform/listeners.ts';
import type { OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import { type Clock, pause } from '../time/clock.ts';
import type { AccountGate } from './account-gate.ts';

const LOOK_MS = 5000;

interface StalledEngineDeps {
  readonly engine: Pick<OpencodeSupervisor, 'currentState' | 'onStateChange' | 'ensureRunning'>;
  readonly gate: Pick<AccountGate, 'onServerBack' | 'over' | 'request'>;
  readonly clock: Clock;
}

/** Starts the engine that the server's absence has kept from starting, as soon as the server answers again. */
export function watchStalledEngine({ engine, gate, clock }: StalledEngineDeps): Dispose[] {
  let isLooking = false;
  const isStalled = () => {
    const { status, reason } = engine.currentState();
    return status === 'idle' && reason !== null && !gate.over.aborted;
  };
  const lookUntilStarted = async () => {
    if (isLooking) return;
    isLooking = true;
    while (isStalled()) {
      await pause(LOOK_MS, gate.over, clock);
      // The gate hears whether it answers.
      if (isStalled()) await gate.request('me');
    }
    isLooking = false;
  };
  return [
    engine.onStateChange(() => void lookUntilStarted()),
    gate.onServerBack(() => {
      // Why it fails again stands in the log.
      if (isStalled()) engine.ensureRunning().catch(() => {});
    }),
  ];
}

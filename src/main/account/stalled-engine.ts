/*
 * Listens to the engine's state and, on each change, sets going a wait for the server that starts
 * the engine if it is still stalled. The returned function ends the listening.
 */
import type { Dispose } from '../../platform/listeners.ts';
import type { OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import type { Clock } from '../time/clock.ts';
import type { AccountGate } from './account-gate.ts';
import { whenServerAnswers } from './when-server-answers.ts';

interface StalledEngineDeps {
  readonly engine: Pick<OpencodeSupervisor, 'currentState' | 'onStateChange' | 'ensureRunning'>;
  readonly gate: Pick<AccountGate, 'over' | 'request'>;
  readonly clock: Clock;
}

/** Starts the engine that couldn't be started without the server, once the server answers again. */
export function watchStalledEngine({ engine, gate, clock }: StalledEngineDeps): Dispose {
  const isStalled = () => {
    const { status, reason } = engine.currentState();
    // Idle alone isn't stalled: only a reason beside it marks a start that failed.
    return status === 'idle' && reason !== null;
  };
  const startLater = whenServerAnswers({ gate, clock, isLeft: isStalled, act: engine.ensureRunning });
  return engine.onStateChange(() => void startLater());
}

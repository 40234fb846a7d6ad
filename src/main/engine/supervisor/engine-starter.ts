import { createListeners, type Dispose } from '../../../platform/listeners.ts';
import { type EngineStatus, NO_DISK_SPACE, type PublicEngineState } from '../../../shared/engine-state.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { DISK_FULL, fileTrouble } from '../../data-folder/file-trouble.ts';
import type { Logger } from '../../log/logger.ts';
import { pause } from '../../time/clock.ts';
import type { TimePhase } from './phase-timing.ts';
import { type RestartLimits, RestartPolicy } from './restart-policy.ts';
import { EngineStall, EngineUnusable, StartCancelled } from './start-failures.ts';

export interface EngineState extends PublicEngineState {
  /** Counts the attempts to start this account's engine. */
  readonly generation: number;
  /** Engines of earlier runs that are alive and can't be proved to be ours. */
  readonly unverifiedOrphans: number;
}

interface EngineStarterDeps {
  /** One attempt to start; `tellReady` is called at the very moment in which the engine can be used. */
  attempt(generation: number, cancelled: AbortSignal, tellReady: () => void): Promise<void>;
  stopRunning(): Promise<void>;
  /** Aborted when the account leaves, with what every caller is told from then on. */
  readonly disposal: AbortSignal;
  unverifiedOrphans(): number;
  onListenerFault(error: unknown): void;
  readonly restartLimits: RestartLimits | undefined;
  readonly timePhase: TimePhase;
  readonly logger: Logger;
}

/**
 * Starts the engine, and starts it again when it fails or dies: attempt after attempt, within limits. Whoever asks during a
 * start shares its outcome. Also tells where the engine stands.
 */
export interface EngineStarter {
  state(): EngineState;
  onStateChange(listener: (state: EngineState) => void): Dispose;
  start(): Promise<void>;
  /** Here the first attempt, too, counts against the limits and waits. Never fails. */
  startAfterCrash(): Promise<void>;
  /** Stops the engine that runs, or gives up the attempt under way, and starts anew. */
  restart(): Promise<void>;
  /** Done when no start is under way, however it ended. */
  settled(): Promise<void>;
  /** Stops the engine that runs, or gives up the attempt under way; done when nothing is left of it. */
  end(): Promise<void>;
}

export function createEngineStarter(deps: EngineStarterDeps): EngineStarter {
  const { disposal, timePhase, logger } = deps;
  const listeners = createListeners<EngineState>(deps.onListenerFault);
  const policy = new RestartPolicy(deps.restartLimits);
  let state: EngineState = { status: 'idle', generation: 0, reason: null, unverifiedOrphans: 0 };
  let underWay: Promise<void> | null = null;
  let attempt = new AbortController();

  const publish = (status: EngineStatus, reason: string | null = null, { generation } = state) => {
    state = { status, generation, reason, unverifiedOrphans: deps.unverifiedOrphans() };
    listeners.tell(state);
  };
  const enterFatal = (reason: string) => {
    logger.error(`Engine entered a fatal state: ${reason}`);
    publish('fatal', reason);
  };

  const waitForTurn = async (lastError: unknown) => {
    const next = policy.nextAttempt();
    if (!next.allowed) {
      const exhausted = 'Engine keeps failing; automatic restarts are exhausted';
      enterFatal(fileTrouble(lastError) === DISK_FULL ? NO_DISK_SPACE : exhausted);
      throw new Error(exhausted);
    }
    publish('restarting');
    await pause(next.delayMs, disposal);
    disposal.throwIfAborted();
  };

  const tryToStart = async (cancelled: AbortSignal) => {
    const generation = state.generation + 1;
    publish('starting', null, { ...state, generation });
    await deps.attempt(generation, cancelled, () => publish('ready'));
  };

  /** Tells everybody what the failure means. */
  const mayTryAgain = (error: unknown) => {
    if (error instanceof EngineStall) {
      const { message, reason } = error;
      logger.error(`Engine could not be started and waits for a retry: ${message}`, { reason });
      publish('idle', reason);
      return false;
    }
    if (error instanceof EngineUnusable) {
      enterFatal(error.reason);
      return false;
    }
    logger.error(`Engine failed to start: ${messageOf(error)}`);
    return true;
  };

  const startUntilReady = async (afterCrash: boolean) => {
    let lastError: unknown;
    for (let waits = afterCrash; ; waits = true) {
      disposal.throwIfAborted();
      if (waits) await waitForTurn(lastError);
      attempt = new AbortController();
      const { signal } = attempt;
      const failure = await tryToStart(signal).then(
        () => null,
        (error: unknown) => ({ error }),
      );
      if (signal.aborted) throw new StartCancelled();
      if (!failure) return;
      lastError = failure.error;
      if (!mayTryAgain(lastError)) throw lastError;
    }
  };

  const begin = (run: () => Promise<void>) => {
    // Not at once: whoever hears of the first step and asks for the engine must find this start under way.
    const start = Promise.resolve()
      .then(run)
      .finally(() => {
        if (underWay === start) underWay = null;
      });
    underWay = start;
    return start;
  };

  const settled = async () => {
    await underWay?.catch(() => {});
  };
  const cancel = () => {
    attempt.abort();
    return settled();
  };

  return {
    state: () => state,
    onStateChange: listeners.add,
    start: () => underWay ?? begin(() => startUntilReady(false)),
    async startAfterCrash() {
      try {
        await (underWay ?? begin(() => startUntilReady(true)));
      } catch (error) {
        // A start that was given up makes room for another, or for the account's end.
        if (error instanceof StartCancelled || disposal.aborted) return;
        logger.error(`Engine did not come back: ${messageOf(error)}`);
      }
    },
    restart() {
      const cancelled = cancel();
      return begin(async () => {
        await cancelled;
        disposal.throwIfAborted();
        const stopped = timePhase('stop', deps.stopRunning);
        publish('starting');
        await stopped;
        policy.reset();
        await startUntilReady(false);
      });
    },
    settled,
    async end() {
      await cancel();
      await deps.stopRunning();
      publish('idle');
    },
  };
}

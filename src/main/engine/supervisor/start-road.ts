import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import { pause } from '../../time/clock.ts';
import { type RestartLimits, RestartPolicy } from '../process/restart-policy.ts';
import type { PublishedState } from './published-state.ts';
import { EngineStall, EngineUnusable, StartCancelled } from './start-failures.ts';

interface StartRoadDeps {
  /** One attempt to start; done when the engine is ready. */
  attempt(cancelled: AbortSignal): Promise<void>;
  stopRunning(): Promise<void>;
  /** Aborted when the account leaves, with what every caller is told from then on. */
  readonly disposal: AbortSignal;
  readonly state: PublishedState;
  readonly restartLimits: RestartLimits | undefined;
  readonly logger: Logger;
}

type StartCause = 'asked' | 'crashed';

/** The one way to a running engine: attempt after attempt, within limits. Whoever asks meanwhile shares the outcome. */
export interface StartRoad {
  /** After a crash the first attempt, too, counts against the limits and waits. */
  start(cause: StartCause): Promise<void>;
  /** Stops the engine that runs, or gives up the attempt under way, and starts anew. */
  restart(): Promise<void>;
  /** Gives up the attempt under way; done when nothing is left of it. */
  cancel(): Promise<void>;
  /** Done when no start is under way, however it ended. */
  settled(): Promise<void>;
}

export function createStartRoad(deps: StartRoadDeps): StartRoad {
  const { disposal, state, logger } = deps;
  const policy = new RestartPolicy(deps.restartLimits);
  let underWay: Promise<void> | null = null;
  let attempt = new AbortController();

  const enterFatal = (reason: string) => {
    logger.error(`Engine entered a fatal state: ${reason}`);
    state.publish('fatal', reason);
  };

  const waitForTurn = async () => {
    const next = policy.nextAttempt();
    if (!next.allowed) {
      const exhausted = 'Engine keeps failing; automatic restarts are exhausted';
      enterFatal(exhausted);
      throw new Error(exhausted);
    }
    state.publish('restarting');
    await pause(next.delayMs, disposal);
    disposal.throwIfAborted();
  };

  /** Tells everybody what the failure means. */
  const mayTryAgain = (error: unknown) => {
    if (error instanceof EngineStall) {
      const { message, reason } = error;
      logger.error(`Engine could not be started and waits for a retry: ${message}`, { reason });
      state.publish('idle', reason);
      return false;
    }
    if (error instanceof EngineUnusable) {
      enterFatal(error.reason);
      return false;
    }
    logger.error(`Engine failed to start: ${messageOf(error)}`);
    return true;
  };

  const startUntilReady = async (cause: StartCause) => {
    for (let waits = cause === 'crashed'; ; waits = true) {
      disposal.throwIfAborted();
      if (waits) await waitForTurn();
      attempt = new AbortController();
      const { signal } = attempt;
      const failure = await deps.attempt(signal).then(
        () => null,
        (error: unknown) => ({ error }),
      );
      if (signal.aborted) throw new StartCancelled();
      if (!failure) return;
      if (!mayTryAgain(failure.error)) throw failure.error;
    }
  };

  const begin = (walk: () => Promise<void>) => {
    // Not at once: whoever hears of the first step and asks for the engine must find this start under way.
    const start = Promise.resolve()
      .then(walk)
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
    start: (cause) => underWay ?? begin(() => startUntilReady(cause)),
    restart() {
      const cancelled = cancel();
      return begin(async () => {
        await cancelled;
        disposal.throwIfAborted();
        const stopped = deps.stopRunning();
        state.publish('starting');
        await stopped;
        policy.reset();
        await startUntilReady('asked');
      });
    },
    cancel,
    settled,
  };
}

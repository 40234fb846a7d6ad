import { isJsonObject } from '../../../contract/json-object.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import type { Logger } from '../../shell/log/logger.ts';

const IDLE_WAIT_CAP_MS = 10 * 60_000;

/** The engine's conversations in which a turn is running, as far as its events tell. */
export interface BusySessions {
  track(event: EngineEvent): void;
  /** The engine has ended, and every turn with it. */
  clear(): void;
  /** Done once no turn is running, or when that takes too long. */
  untilIdle(): Promise<void>;
}

export function createBusySessions(logger: Logger, idleWaitCapMs = IDLE_WAIT_CAP_MS): BusySessions {
  const busy = new Set<string>();
  const waiters: (() => void)[] = [];
  const wakeWaiters = () => {
    if (busy.size > 0) return;
    for (const wake of waiters.splice(0)) wake();
  };

  return {
    track({ type, sessionID, properties }) {
      if (sessionID === null) return;
      const status = type === 'session.idle' ? 'idle' : type === 'session.status' ? statusOf(properties) : null;
      if (status === 'idle') busy.delete(sessionID);
      else if (status !== null) busy.add(sessionID);
      wakeWaiters();
    },
    clear() {
      busy.clear();
      wakeWaiters();
    },
    async untilIdle() {
      if (busy.size === 0) return;
      logger.info('engine: a turn is running; the restart waits for it to end');
      const ended = await new Promise<boolean>((resolve) => {
        const timer = setTimeout(() => resolve(false), idleWaitCapMs);
        timer.unref();
        waiters.push(() => {
          clearTimeout(timer);
          resolve(true);
        });
      });
      if (!ended) logger.warn('engine: the running turn did not end in time; restarting anyway');
    },
  };
}

function statusOf({ status }: EngineEvent['properties']): string | null {
  return isJsonObject(status) && typeof status.type === 'string' ? status.type : null;
}

import type { EngineEvent } from '../../../shared/engine-event.ts';
import { turnStatusOf } from '../../../shared/turn-status.ts';
import type { Logger } from '../../log/logger.ts';

const IDLE_WAIT_CAP_MS = 10 * 60_000;

/** The engine's conversations in which a turn is running, as far as its events tell. */
export interface BusySessions {
  track(event: EngineEvent): void;
  /** To be called when events were missed: the end of a turn may have been among them. */
  recheck(mayBeBusy: (sessionID: string, directory: string | null) => Promise<boolean>): Promise<void>;
  /** The engine has ended, and every turn with it. */
  clear(): void;
  /** Done once no turn is running, or when that takes too long. */
  untilIdle(): Promise<void>;
}

export function createBusySessions(logger: Logger, idleWaitCapMs = IDLE_WAIT_CAP_MS): BusySessions {
  /** Each with the event that told of it last. */
  const busy = new Map<string, EngineEvent>();
  const waiters: (() => void)[] = [];
  const wakeWaiters = () => {
    if (busy.size > 0) return;
    for (const wake of waiters.splice(0)) wake();
  };

  return {
    track(event) {
      const { sessionID } = event;
      if (sessionID === null) return;
      const status = turnStatusOf(event);
      if (status === 'idle') busy.delete(sessionID);
      else if (status !== null) busy.set(sessionID, event);
      wakeWaiters();
    },
    async recheck(mayBeBusy) {
      const check = async ([sessionID, told]: [string, EngineEvent]) => {
        const isBusy = await mayBeBusy(sessionID, told.directory).catch(() => true);
        // What is told meanwhile is newer than the answer.
        if (!isBusy && busy.get(sessionID) === told) busy.delete(sessionID);
      };
      await Promise.all([...busy].map(check));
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

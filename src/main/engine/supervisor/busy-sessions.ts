import { asJsonObject, isJsonObject } from '../../../contract/json-object.ts';
import { type EngineEvent, turnStatusOf } from '../../../shared/engine-event.ts';
import type { Logger } from '../../log/logger.ts';
import type { EngineClient, EngineRequest } from '../connection/engine-client.ts';
import { carriesEngineRules } from './engine-rule-files.ts';

const IDLE_WAIT_CAP_MS = 10 * 60_000;

/** The engine's conversations in which a turn is running, as far as its events tell. */
export interface BusySessions {
  track(event: EngineEvent): void;
  /** To be called when events were missed: the end of a turn may have been among them. */
  recheck(client: EngineClient): Promise<void>;
  /** The engine has ended, and every turn with it. */
  clear(): void;
  /** Done once no turn is running, or when that takes too long. */
  untilIdle(): Promise<void>;
  isBusyBeside(sessionID: string): boolean;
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
    async recheck(client) {
      const check = async ([sessionID, told]: [string, EngineEvent]) => {
        const isBusy = await mayBeBusy(client, sessionID, told.directory).catch(() => true);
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
    isBusyBeside: (sessionID) => [...busy.keys()].some((other) => other !== sessionID),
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

/** Yes also where the engine doesn't tell, or must not be asked: it loads the rules of every folder that is named to it. */
async function mayBeBusy(client: EngineClient, sessionID: string, directory: string | null): Promise<boolean> {
  if (directory !== null && (await carriesEngineRules(directory, true))) return true;
  const { status, body } = await client.request(statusRequest(directory));
  return status !== 200 || isBusyIn(body, sessionID);
}

/** Asks for the conversations of one folder in which a turn is running. */
export function statusRequest(directory: string | null): EngineRequest {
  return { method: 'GET', path: '/session/status', ...(directory !== null && { query: { directory } }) };
}

/** Reads the answer, in which those that rest may be missing. */
export function isBusyIn(statuses: unknown, sessionID: string): boolean {
  const status = asJsonObject(statuses)[sessionID];
  return isJsonObject(status) && status.type !== 'idle';
}

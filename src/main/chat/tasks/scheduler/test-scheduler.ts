/*
 * Runs a scheduler in Vitest's fake time and records what it does, so that a test can drive it
 * step by step. A turn that the scheduler starts lands in `turns`, and its promise stays open
 * until `answer` settles it; notes, consent waits and aborted sessions go into arrays of their
 * own. Events come in through `tell`, and time moves through `pass`, `answer` and `untilNextTurn`.
 * Fake timers have to be switched on before `openTestScheduler` is called, because it advances
 * them itself.
 */
import { vi } from 'vitest';
import type { EngineEvent } from '../../../../shared/engine-event.ts';
import { createTestLog } from '../../../server/test-log.ts';
import type { Clock } from '../../../time/clock.ts';
import type { HeadlessRefusal, HeadlessResult, HeadlessTurn } from '../../turns/headless-turns.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import type { TaskStore } from './file-task-store.ts';
import { createScheduler, type SchedulerDeps } from './scheduler.ts';

const HOUR_MS = 3_600_000;

/** Vitest's fake time. */
const fakeClock: Clock = {
  now: () => Date.now(),
  setTimeout(run, ms) {
    // The limit is 2,147,483,647 ms, a little under 25 days. A longer wait has to be split by the
    // caller, and a test shows at once when it wasn't.
    if (ms > 2 ** 31 - 1) throw new RangeError('Node would ring this timer at once');
    return setTimeout(run, ms);
  },
  clearTimeout: (timer) => clearTimeout(timer as NodeJS.Timeout),
};

export const STARTED: HeadlessResult = { ok: true };
export const refused = (kind: HeadlessRefusal): HeadlessResult => ({ ok: false, kind, reason: `because ${kind}` });

/** A store in memory, whose writes can be made to fail. */
export function heldStore(...tasks: readonly ScheduledTask[]) {
  const store = {
    tasks,
    isFull: false,
    load: () => store.tasks,
    save(saved: readonly ScheduledTask[]) {
      // Thrown before the assignment, so a failed save leaves the earlier tasks in place, and a
      // later `load` returns those.
      if (store.isFull) throw new Error('No space left');
      store.tasks = saved;
    },
  };
  return store;
}

/** A started scheduler in fake time. Every turn that it starts waits for the test's answer. */
export async function openTestScheduler(store: TaskStore, more: Partial<SchedulerDeps> = {}) {
  const turns: HeadlessTurn[] = [];
  const answers: ((answer: HeadlessResult) => void)[] = [];
  const notes: string[] = [];
  const consentWaits: boolean[] = [];
  const aborted: string[] = [];
  const { logger, lines } = createTestLog();
  const scheduler = createScheduler({
    store,
    clock: fakeClock,
    logger,
    startTurn(turn) {
      turns.push(turn);
      return new Promise((resolve) => answers.push(resolve));
    },
    onConsentWaiting: (_, wait) => consentWaits.push(wait !== null),
    // `push` returns the new length, which is at least 1, so each note is reported as delivered.
    noteToChat: async ({ text }) => notes.push(text) > 0,
    abortTurn: async ({ sessionID }) => aborted.push(sessionID),
    ...more,
  });
  /** Every record that the listeners saw, the latest last. */
  const seen: ScheduledTask[] = [];
  // Each change adds the whole list, so a task that stayed as it was appears again too.
  scheduler.onChange(() => seen.push(...scheduler.list()));
  const pass = async (ms: number) => void (await vi.advanceTimersByTimeAsync(ms));
  scheduler.start();
  // Lets the timers that are due now and the pending promises run, so that the start has settled
  // before the test looks.
  await pass(0);

  return {
    scheduler,
    turns,
    notes,
    consentWaits,
    aborted,
    lines,
    seen,
    pass,
    /** Answers the oldest open start. */
    async answer(answer: HeadlessResult) {
      // Starts are answered in the order in which they were made; with none open, only the pending
      // work is run.
      answers.shift()?.(answer);
      await pass(0);
    },
    tell(type: string, properties: EngineEvent['properties'] = {}, sessionID = 'chat') {
      scheduler.observe({ id: null, type, sessionID, directory: null, project: null, properties });
    },
    /** How long until the next turn is started; null when none is within an hour. */
    async untilNextTurn(): Promise<number | null> {
      const [from, count] = [Date.now(), turns.length];
      // Goes from timer to timer, so the time returned is that of the start itself.
      while (turns.length === count && Date.now() - from < HOUR_MS) await vi.advanceTimersToNextTimerAsync();
      return turns.length > count ? Date.now() - from : null;
    },
  };
}

export type TestScheduler = Awaited<ReturnType<typeof openTestScheduler>>;

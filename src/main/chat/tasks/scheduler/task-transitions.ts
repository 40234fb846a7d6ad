import type { ScheduledTask, TaskRun } from '../scheduled-task.ts';
import { MINUTE_MS } from '../task-limits.ts';
import { INTERRUPTED_REASON, TURN_FAILED_REASON, TURN_STOPPED_REASON } from './run-reasons.ts';

/** A one-time run says that it comes later than this; a recurring one is left out. */
export const LATE_MS = 2 * MINUTE_MS;

/** How the turn of a run came to its end; "lost" with the engine. */
export type TurnEnd = 'idle' | 'deleted' | 'stopped' | 'error' | 'lost';

/**
 * What becomes of a task of one kind. Each gives the record that follows, and the same one when nothing changes. What is
 * alike for both kinds stands where it happens: settle-start.ts, follow-turns.ts, task-requests.ts.
 */
export interface TaskTransitions {
  /** The status while a run goes on and asks nothing. */
  readonly resting: 'active' | 'running';
  /** The moment has come, but nothing runs any more; null when it isn't too late. */
  tooLate(task: ScheduledTask, now: number, openedAt: number): ScheduledTask | null;
  started(task: ScheduledTask, run: TaskRun, isAsking: boolean): ScheduledTask;
  /** The person has to agree to the chat's folder first. */
  needsConsent(task: ScheduledTask, run: TaskRun): ScheduledTask;
  /** Trying this run again is of no use. */
  refused(task: ScheduledTask, run: TaskRun): ScheduledTask;
  ended(task: ScheduledTask, how: TurnEnd, now: number): ScheduledTask;
  /** Nobody saw how the run went on. */
  cutOff(task: ScheduledTask, reason: string, now: number): ScheduledTask;
  /** After a time in which nothing could run. */
  caughtUp(task: ScheduledTask, reason: string, now: number): ScheduledTask;
}

export function missedRun(now: number, reason: string): TaskRun {
  return { at: now, outcome: 'missed', reason };
}

export function expired(task: ScheduledTask): ScheduledTask {
  return { ...task, status: 'expired', nextRunAt: null, pausedFor: undefined };
}

/** What the end of its turn leaves as the task's last run. */
export function runAfter({ lastRun }: ScheduledTask, how: TurnEnd, now: number): TaskRun | null {
  switch (how) {
    case 'error':
      return { at: now, outcome: 'ended-with-error', reason: TURN_FAILED_REASON };
    case 'stopped':
      return { at: now, outcome: 'interrupted', reason: TURN_STOPPED_REASON };
    case 'lost':
      return { at: now, outcome: 'interrupted', reason: INTERRUPTED_REASON };
    case 'idle':
    case 'deleted':
      return lastRun;
  }
}

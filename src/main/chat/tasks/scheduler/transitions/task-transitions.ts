import type { ScheduledTask, TaskRun } from '../../scheduled-task.ts';
import { oneTimeTask } from './one-time-task.ts';
import { recurringTask } from './recurring-task.ts';

/** How the turn of a run came to its end; "lost" with the engine. */
export type TurnEnd = 'idle' | 'deleted' | 'stopped' | 'error' | 'lost';

/**
 * What becomes of a task of one kind. Each gives the record that follows, and the same one when nothing changes. What is
 * alike for both kinds stands where it happens: settle-start.ts, follow-turns.ts, task-requests.ts.
 */
export interface TaskTransitions {
  /** The status while a run goes on and asks nothing. */
  readonly resting: 'active' | 'running';
  /** The moment has come: if it is too late by now, this run is left out. */
  due(task: ScheduledTask, now: number, openedAt: number): ScheduledTask;
  started(task: ScheduledTask, run: TaskRun, isAsking: boolean): ScheduledTask;
  /** The person has to agree to the chat's folder first. */
  needsConsent(task: ScheduledTask, run: TaskRun): ScheduledTask;
  /** Trying this run again is of no use. */
  refused(task: ScheduledTask, run: TaskRun): ScheduledTask;
  /** The person has answered all that the run asked. */
  answered(task: ScheduledTask, now: number): ScheduledTask;
  ended(task: ScheduledTask, how: TurnEnd, now: number): ScheduledTask;
  /** Nobody saw how the run went on. */
  cutOff(task: ScheduledTask, reason: string, now: number): ScheduledTask;
  /** After a time in which nothing could run. */
  caughtUp(task: ScheduledTask, reason: string, now: number): ScheduledTask;
}

export function transitionsOf({ schedule }: ScheduledTask): TaskTransitions {
  return schedule.kind === 'once' ? oneTimeTask : recurringTask;
}

/*
 * Chooses the rules by the task's schedule: `once` gets the one-time set, any other kind the
 * recurring one.
 */
import type { ScheduledTask } from '../scheduled-task.ts';
import { oneTimeTask } from './one-time-task.ts';
import { recurringTask } from './recurring-task.ts';
import type { TaskTransitions } from './task-transitions.ts';

export function transitionsOf({ schedule }: ScheduledTask): TaskTransitions {
  return schedule.kind === 'once' ? oneTimeTask : recurringTask;
}

import type { ScheduledTask } from '../scheduled-task.ts';
import { noteMissed } from './missed-notes.ts';
import { endConsentWait } from './run/consent-waits.ts';
import { clearTimer } from './run/task-timers.ts';
import { releaseTurn } from './run/turn-holds.ts';
import type { SchedulerCore } from './scheduler-state.ts';
import { recordTasks, withTask } from './task-list.ts';
import { expired } from './transitions/recurring-task.ts';

export const isFinished = ({ schedule, status }: ScheduledTask) =>
  schedule.kind === 'once' && (status === 'done' || status === 'missed');

/** Records what has become of a task. A finished one is seen so once, and leaves the list. */
export function advance(core: SchedulerCore, task: ScheduledTask): void {
  recordTasks(core, withTask(core, task));
  if (task.status === 'expired') letGo(core, task);
  if (!isFinished(task)) return;
  if (task.status === 'missed') noteMissed(core, task);
  letGo(core, task);
  recordTasks(
    core,
    core.state.tasks.filter(({ id }) => id !== task.id),
  );
}

export function expire(core: SchedulerCore, task: ScheduledTask): void {
  advance(core, expired(task));
}

export const hasExpired = ({ expiresAt }: ScheduledTask, now: number) => expiresAt !== null && expiresAt <= now;

/** Nothing waits for the task any more. */
export function letGo(core: SchedulerCore, task: ScheduledTask): void {
  clearTimer(core, task.id);
  endConsentWait(core, task);
  // A start under way gives the chat back itself: only then it is known whose turn runs there.
  if (!core.state.starts.has(task.id)) releaseTurn(core, task);
}

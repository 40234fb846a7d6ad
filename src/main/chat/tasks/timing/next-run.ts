import { DAY_MS, MINUTE_MS, RECURRING_LIFETIME_MS } from '../../../tools/task-limits.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import { nextAfter, parseCron } from './cron-schedule.ts';

/** A one-time run says that it comes later than this; a recurring one is left out. */
export const LATE_MS = 2 * MINUTE_MS;

/** The next run of a recurring task; null when there is none. */
export function nextRunOf({ schedule, createdAt }: ScheduledTask, now: number): number | null {
  if (schedule.kind === 'once') return null;
  if (schedule.everyMinutes) return nextOnInterval(createdAt, schedule.everyMinutes, now);
  const cron = parseCron(schedule.expression);
  return cron.ok ? nextAfter(cron.value, now) : null;
}

/** When a recurring task ends that is made or extended now. What runs seldom gets a day for its run. */
export function expiryOf(nextRunAt: number, now: number): number {
  return Math.max(now + RECURRING_LIFETIME_MS, nextRunAt + DAY_MS);
}

/**
 * The first moment after the given one, of all that lie at this interval from the anchor. The anchor may lie ahead, since
 * clocks are put right.
 */
export function nextOnInterval(anchor: number, minutes: number, after: number): number {
  const interval = minutes * MINUTE_MS;
  const passed = Math.floor((after - anchor) / interval);
  return anchor + (passed + 1) * interval;
}

/** How long ago the task's run was due; negative while it lies ahead. */
export function latenessOf({ nextRunAt, schedule }: ScheduledTask, now: number): number {
  return now - (nextRunAt ?? (schedule.kind === 'once' ? schedule.runAt : now));
}

/** Whether the run that is due was put off, and not one before it. It has a timer of its own, and is never too late. */
export function isPutOff({ nextRunAt, lastRun }: ScheduledTask): boolean {
  return lastRun?.outcome === 'deferred' && (nextRunAt === null || nextRunAt <= lastRun.at);
}

/** Whether a run that starts now has to say that it comes late. */
export function isLateRun(task: ScheduledTask, now: number): boolean {
  return task.schedule.kind === 'once' && latenessOf(task, now) > LATE_MS && task.lastRun?.outcome !== 'deferred';
}

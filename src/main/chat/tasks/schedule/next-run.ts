import type { ScheduledTask } from '../scheduled-task.ts';
import { MINUTE_MS } from '../task-limits.ts';
import { nextOnInterval } from './interval.ts';
import { nextAfter } from './next-cron-run.ts';
import { parseCron } from './parse-cron.ts';

/** A one-time run says that it comes later than this; a recurring one is left out. */
export const LATE_MS = 2 * MINUTE_MS;

/** The next run of a recurring task; null when there is none. */
export function nextRunOf({ schedule, createdAt }: ScheduledTask, now: number): number | null {
  if (schedule.kind === 'once') return null;
  if (schedule.everyMinutes) return nextOnInterval(createdAt, schedule.everyMinutes, now);
  const cron = parseCron(schedule.expression);
  return cron.ok ? nextAfter(cron.value, now) : null;
}

/** How long ago the task's run was due; negative while it lies ahead. */
export function latenessOf({ nextRunAt, schedule }: ScheduledTask, now: number): number {
  return now - (nextRunAt ?? (schedule.kind === 'once' ? schedule.runAt : now));
}

/** Whether the run that is due was put off, and not one before it. It has a timer of its own, and is never too late. */
export function isPutOff({ nextRunAt, lastRun }: ScheduledTask): boolean {
  return lastRun?.outcome === 'deferred' && (nextRunAt === null || nextRunAt <= lastRun.at);
}

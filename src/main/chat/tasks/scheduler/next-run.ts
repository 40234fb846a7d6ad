import { nextOnInterval } from '../schedule/interval.ts';
import { nextAfter } from '../schedule/next-cron-run.ts';
import { parseCron } from '../schedule/parse-cron.ts';
import type { ScheduledTask } from '../scheduled-task.ts';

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

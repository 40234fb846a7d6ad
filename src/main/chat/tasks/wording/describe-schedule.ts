/*
 * Words a schedule by its kind: a single moment, an interval or a cron expression.
 */
import { parseCron } from '../schedule/parse-cron.ts';
import type { TaskSchedule } from '../scheduled-task.ts';
import { describeCron, NEUTRAL } from './describe-cron.ts';
import { describeEvery } from './describe-every.ts';
import { describeMoment } from './describe-moment.ts';

export function describeSchedule(schedule: TaskSchedule, now: number): string {
  if (schedule.kind === 'once') return describeMoment(schedule.runAt, now);
  // An interval takes precedence, and the expression is then not parsed.
  if (schedule.everyMinutes !== undefined) return describeEvery(schedule.everyMinutes);
  const parsed = parseCron(schedule.expression);
  // An expression that can't be parsed gets neutral words, not an error.
  return parsed.ok ? describeCron(parsed.value) : NEUTRAL;
}

/*
 * Works out the first run and the end of a new task from what was asked for, or refuses with a
 * reason. The four kinds of request come down to two shapes: `once` for a single moment,
 * `recurring` for an interval or a cron expression. Checks come before the shape is built, so a
 * timing that succeeds has a first run after `now`.
 */
import { type Result, refusal, success } from '../../../../shared/result.ts';
import type { ScheduledTask, TaskWhen } from '../scheduled-task.ts';
import { MINUTE_MS, RECURRING_LIFETIME_MS } from '../task-limits.ts';
import { cronEvery } from './interval.ts';
import { nextAfter } from './next-cron-run.ts';
import { parseCron } from './parse-cron.ts';

export const NEVER_RUNS = 'That schedule never runs';
const DELAY = 'The delay must be a whole number of minutes, at least 1';
const PAST = 'That moment has already passed';
const INTERVAL = 'The interval must be a whole number of minutes, at least 1: the shortest interval is one minute';
const LONG_INTERVAL =
  'The interval is not shorter than the 7 days a recurring task lives, so it would never run. Pick a shorter interval, or a one-time task with inMinutes or time.';

type Timing = Pick<ScheduledTask, 'schedule' | 'nextRunAt' | 'expiresAt'>;

/** The timing of a task that is made now. */
export function scheduleFor(when: TaskWhen, now: number): Result<Timing> {
  switch (when.kind) {
    case 'after':
      // Beyond safe numbers the moment could become infinite, which the file can't hold.
      return Number.isSafeInteger(when.minutes) && when.minutes >= 1
        ? success(once(now + when.minutes * MINUTE_MS))
        : refusal(DELAY);
    case 'at':
      // `isFinite` turns away NaN and infinity; a moment equal to `now` is refused as well.
      return Number.isFinite(when.at) && when.at > now ? success(once(when.at)) : refusal(PAST);
    case 'every': {
      const expression = cronEvery(when.minutes);
      if (!expression) return refusal(INTERVAL);
      const interval = when.minutes * MINUTE_MS;
      // An interval equal to the lifetime is refused too: its first run would fall on the very
      // moment the task expires.
      if (interval >= RECURRING_LIFETIME_MS) return refusal(LONG_INTERVAL);
      // `everyMinutes` holds the true interval. For 90 minutes the expression reads `0 * * * *`,
      // but `nextRunOf` looks at `everyMinutes` first and counts in steps of 90.
      return success(recurring({ kind: 'cron', expression, everyMinutes: when.minutes }, now + interval, now));
    }
    case 'cron': {
      const cron = parseCron(when.expression);
      if (!cron.ok) return cron;
      const nextRunAt = nextAfter(cron.value, now);
      if (nextRunAt === null) return refusal(NEVER_RUNS);
      return success(recurring({ kind: 'cron', expression: cron.value.expression }, nextRunAt, now));
    }
  }
}

function once(runAt: number): Timing {
  // Without an end, `hasExpired` is false for a one-time task however late it is.
  return { schedule: { kind: 'once', runAt }, nextRunAt: runAt, expiresAt: null };
}

function recurring(schedule: ScheduledTask['schedule'], nextRunAt: number, now: number): Timing {
  return { schedule, nextRunAt, expiresAt: now + RECURRING_LIFETIME_MS };
}

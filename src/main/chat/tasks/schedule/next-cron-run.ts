import { MINUTE_MS } from '../task-limits.ts';
import type { CronSchedule } from './parse-cron.ts';
import { momentAt, wallClockAt } from './wall-clock.ts';

const HOUR_MS = 60 * MINUTE_MS;
/** A leap day is found within eight years; only what never comes needs more. */
const SEARCH_STEPS = 5000;

/** The first moment after the given one; null when the schedule has none, as on a 31st of April. */
export function nextAfter(schedule: CronSchedule, after: number): number | null {
  let wallClock = nextWhole(MINUTE_MS, wallClockAt(after));
  for (let step = 0; step < SEARCH_STEPS; step += 1) {
    const shown = new Date(wallClock);
    const [year, month, day] = [shown.getUTCFullYear(), shown.getUTCMonth(), shown.getUTCDate()];
    if (!schedule.months.has(month + 1)) wallClock = Date.UTC(year, month + 1);
    else if (!dayMatches(schedule, shown)) wallClock = Date.UTC(year, month, day + 1);
    else if (!schedule.hours.has(shown.getUTCHours())) wallClock = nextWhole(HOUR_MS, wallClock);
    else {
      const moment = momentAt(wallClock);
      if (schedule.minutes.has(shown.getUTCMinutes()) && moment > after) return moment;
      wallClock += MINUTE_MS;
    }
  }
  return null;
}

/** With both day fields restricted, either of them is enough. */
function dayMatches({ days, weekdays, anyDay, anyWeekday }: CronSchedule, shown: Date): boolean {
  const isDay = days.has(shown.getUTCDate());
  const isWeekday = weekdays.has(shown.getUTCDay());
  return anyDay || anyWeekday ? isDay && isWeekday : isDay || isWeekday;
}

const nextWhole = (unitMs: number, wallClock: number) => (Math.floor(wallClock / unitMs) + 1) * unitMs;

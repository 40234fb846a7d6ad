import { DAY_MS, MINUTE_MS } from '../task-limits.ts';
import { momentAt, type WallClock, wallClockAt } from './wall-clock.ts';

/** The moment that a clock such as "9:05" names: on the date, or the next time that the clock shows it. */
export function atClock(now: number, time: string, date?: string): number | null {
  const clock = clockIn(time);
  const day = date === undefined ? Math.floor(wallClockAt(now) / DAY_MS) * DAY_MS : dayIn(date);
  if (clock === null || day === null) return null;
  const at = momentAt(day + clock);
  return date === undefined && at <= now ? momentAt(day + DAY_MS + clock) : at;
}

function clockIn(time: string): number | null {
  const [, hour, minute] = /^(\d{1,2}):(\d{2})$/.exec(time) ?? [];
  if (!hour || !minute || Number(hour) > 23 || Number(minute) > 59) return null;
  return (Number(hour) * 60 + Number(minute)) * MINUTE_MS;
}

function dayIn(date: string): WallClock | null {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(date)) return null;
  const day = Date.parse(date);
  // The 30th of February reads as a day of March.
  return !Number.isNaN(day) && new Date(day).toISOString().startsWith(date) ? day : null;
}

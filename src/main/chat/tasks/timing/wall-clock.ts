import { DAY_MS, MINUTE_MS } from '../../../tools/task-limits.ts';

/**
 * What the clock on the wall shows, counted as if it were UTC: every day has 24 hours, and the UTC methods of `Date`
 * read and write it.
 */
type WallClock = number;

/** The process learns the machine's time zone when it starts, and again whenever this variable is touched. */
export function readTimeZoneAnew(): void {
  if (process.env.TZ === undefined) delete process.env.TZ;
}

export function wallClockAt(moment: number): WallClock {
  const local = new Date(moment);
  return Date.UTC(
    local.getFullYear(),
    local.getMonth(),
    local.getDate(),
    local.getHours(),
    local.getMinutes(),
    local.getSeconds(),
    local.getMilliseconds(),
  );
}

/** A clock that the night of a change skips lands as far after the gap; one that it repeats is taken the first time. */
export function momentAt(wallClock: WallClock): number {
  const shown = new Date(wallClock);
  return new Date(
    shown.getUTCFullYear(),
    shown.getUTCMonth(),
    shown.getUTCDate(),
    shown.getUTCHours(),
    shown.getUTCMinutes(),
    shown.getUTCSeconds(),
    shown.getUTCMilliseconds(),
  ).getTime();
}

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

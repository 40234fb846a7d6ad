import { MINUTE_MS } from '../task-limits.ts';

/** The cron expression that resembles an interval most; null when it isn't a whole number of minutes. */
export function cronEvery(minutes: number): string | null {
  if (!Number.isInteger(minutes) || minutes < 1) return null;
  if (minutes < 60) return `*/${minutes} * * * *`;
  if (minutes < 120) return '0 * * * *';
  return minutes < 24 * 60 ? `0 */${Math.floor(minutes / 60)} * * *` : '0 0 * * *';
}

/** The first of the moments that follow the anchor at this interval, and come after the given one. */
export function nextOnInterval(anchor: number, minutes: number, after: number): number {
  const interval = minutes * MINUTE_MS;
  const passed = Math.max(Math.floor((after - anchor) / interval), 0);
  return anchor + (passed + 1) * interval;
}

import { wallClockAt } from '../schedule/wall-clock.ts';
import { DAY_MS, MINUTE_MS } from '../task-limits.ts';
import { countedMinutes } from './describe-every.ts';

const HOUR_MS = 60 * MINUTE_MS;

/** As they stand in a date, January first. */
export const MONTHS = [
  'января',
  'февраля',
  'марта',
  'апреля',
  'мая',
  'июня',
  'июля',
  'августа',
  'сентября',
  'октября',
  'ноября',
  'декабря',
] as const;

/** What is less than an hour ahead is told by the time that is left, anything else by its date. */
export function describeMoment(at: number, now: number): string {
  const ahead = at - now;
  if (ahead <= 0 || ahead >= HOUR_MS) return describeDate(at, now);
  return `через ${countedMinutes(Math.max(1, Math.round(ahead / MINUTE_MS)))}`;
}

export function describeDate(at: number, now: number): string {
  const shown = new Date(wallClockAt(at));
  const clock = [shown.getUTCHours(), shown.getUTCMinutes()].map((part) => String(part).padStart(2, '0')).join(':');
  const days = dayNumber(at) - dayNumber(now);
  const named = ['сегодня', 'завтра'][days] ?? `${shown.getUTCDate()} ${MONTHS[shown.getUTCMonth()]}`;
  return `${named} в ${clock}`;
}

const dayNumber = (moment: number) => Math.floor(wallClockAt(moment) / DAY_MS);

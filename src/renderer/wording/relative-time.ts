/*
 * Words a moment's age in two ways, from the moment and the present in milliseconds. The long form
 * goes by elapsed time alone; the short one turns to local calendar days after the first hour, so
 * the two may differ. Both take a moment in the future for just now.
 */
import { pluralRu, type RussianForms } from '../../shared/plural-ru.ts';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;
const MONTH_MS = 30 * DAY_MS;
const YEAR_MS = 365 * DAY_MS;

/**
 * Largest first, because the search takes the first unit that fits: 364 days is 12 months of 30
 * days, not yet a year.
 */
const UNITS: readonly { readonly ms: number; readonly forms: RussianForms }[] = [
  { ms: YEAR_MS, forms: ['год', 'года', 'лет'] },
  { ms: MONTH_MS, forms: ['месяц', 'месяца', 'месяцев'] },
  { ms: DAY_MS, forms: ['день', 'дня', 'дней'] },
  { ms: HOUR_MS, forms: ['час', 'часа', 'часов'] },
  { ms: MINUTE_MS, forms: ['минуту', 'минуты', 'минут'] },
];

const dayAndMonth = new Intl.DateTimeFormat('ru', { day: 'numeric', month: 'short' });

/** «5 минут назад» */
export function relativeTime(at: number, now = Date.now()): string {
  const passed = now - at;
  const unit = UNITS.find(({ ms }) => passed >= ms);
  if (!unit) return 'только что';
  const count = Math.floor(passed / unit.ms);
  if (count > 1) return `${count} ${pluralRu(count, unit.forms)} назад`;
  return unit.ms === DAY_MS ? 'вчера' : `${unit.forms[0]} назад`;
}

/** «5 мин», «3 ч», «вчера», «12 мая», for narrow columns. */
export function shortRelativeTime(at: number, now = Date.now()): string {
  const passed = now - at;
  if (passed < MINUTE_MS) return 'сейчас';
  if (passed < HOUR_MS) return `${Math.floor(passed / MINUTE_MS)} мин`;
  if (at >= startOfDay(now)) return `${Math.floor(passed / HOUR_MS)} ч`;
  if (at >= startOfDay(now, 1)) return 'вчера';
  const year = new Date(at).getFullYear();
  const date = dayAndMonth.format(at);
  return year === new Date(now).getFullYear() ? date : `${date} ${year}`;
}

/**
 * Day 0 or below rolls back into the previous month, and calendar arithmetic holds where a clock
 * change makes a day 23 or 25 hours long.
 */
function startOfDay(at: number, daysBefore = 0): number {
  const day = new Date(at);
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() - daysBefore).getTime();
}

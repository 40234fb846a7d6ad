/*
 * Puts schedules and moments into Russian words for the person. A one-time schedule is told by its
 * moment, a recurring one by its interval in minutes if it has one, or else by its cron fields.
 * For those, `describeCron` tries an interval first and then a few clock times, and joins the
 * result with the days and months. A helper that returns null can't say its part briefly, and
 * unless another form fits, the neutral phrase is used.
 */
import { pluralRu } from '../../../../shared/plural-ru.ts';
import { DAY_MS, MINUTE_MS } from '../../../tools/task-limits.ts';
import type { TaskSchedule } from '../scheduled-task.ts';
import { type CronSchedule, parseCron } from './cron-schedule.ts';
import { wallClockAt } from './wall-clock.ts';

/** For what would take too many words. */
const NEUTRAL = 'по особому расписанию';

/** When a task runs, in the person's words. */
export function describeSchedule(schedule: TaskSchedule, now: number): string {
  if (schedule.kind === 'once') return describeMoment(schedule.runAt, now);
  // Goes before the expression, which may only come close: for 90 minutes `cronEvery` gives `0 * *
  // * *`, which would be told as every hour.
  if (schedule.everyMinutes !== undefined) return describeEvery(schedule.everyMinutes);
  const parsed = parseCron(schedule.expression);
  return parsed.ok ? describeCron(parsed.value) : NEUTRAL;
}

const HOUR_MS = 60 * MINUTE_MS;
const YEAR_DAYS = 365;

/** As they stand in a date, January first. */
const MONTHS = [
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
  // A moment that has passed, or is exactly an hour ahead, is told by its date as well.
  if (ahead <= 0 || ahead >= HOUR_MS) return describeDate(at, now);
  // At least one minute: 20 seconds ahead would otherwise round to 0.
  return `через ${countedMinutes(Math.max(1, Math.round(ahead / MINUTE_MS)))}`;
}

export function describeDate(at: number, now: number): string {
  const shown = new Date(wallClockAt(at));
  const clock = [shown.getUTCHours(), shown.getUTCMinutes()].map((part) => String(part).padStart(2, '0')).join(':');
  // Counts calendar days, not spans of 24 hours: from 23:50 to 00:10 is one day, so it reads
  // «завтра».
  const days = dayNumber(at) - dayNumber(now);
  // Without its year, it would be taken for a nearer one.
  const year = days >= YEAR_DAYS ? ` ${shown.getUTCFullYear()} года` : '';
  // Only 0 and 1 find a word; a day in the past gives a negative index and falls through to the
  // date.
  const named = ['сегодня', 'завтра'][days] ?? `${shown.getUTCDate()} ${MONTHS[shown.getUTCMonth()]}${year}`;
  return `${named} в ${clock}`;
}

/**
 * Taken from the wall clock, so that the number changes at local midnight.
 */
const dayNumber = (moment: number) => Math.floor(wallClockAt(moment) / DAY_MS);

const MINUTES_IN_HOUR = 60;

const countedMinutes = (count: number) => `${count} ${pluralRu(count, ['минуту', 'минуты', 'минут'])}`;

const countedHours = (count: number) => `${count} ${pluralRu(count, ['час', 'часа', 'часов'])}`;

/**
 * 120 is told as «каждые 2 часа», but 90 as «каждые 90 минут», since it isn't a whole number of
 * hours.
 */
export function describeEvery(minutes: number): string {
  if (minutes === 1) return 'каждую минуту';
  if (minutes === MINUTES_IN_HOUR) return 'каждый час';
  const hours = minutes / MINUTES_IN_HOUR;
  return `каждые ${Number.isInteger(hours) ? countedHours(hours) : countedMinutes(minutes)}`;
}

/** Days of the month or the week that are named one by one. */
const MAX_LISTED = 6;
/**
 * `0 8-12 * * *` has five times and so gets the neutral phrase.
 */
const MAX_TIMES = 4;
const ALL_HOURS = 24;
const ALL_MONTHS = 12;

/** After «по», Sunday first. */
const WEEKDAYS_ON = ['воскресеньям', 'понедельникам', 'вторникам', 'средам', 'четвергам', 'пятницам', 'субботам'];
/** After «в», January first. */
const MONTHS_IN = MONTHS.map((month) => `${month.slice(0, -1)}е`);

const lists = new Intl.ListFormat('ru');
const ascending = (values: ReadonlySet<number>): readonly number[] => [...values].sort((one, other) => one - other);

function describeCron(schedule: CronSchedule): string {
  const days = dayClause(schedule);
  if (days === null) return NEUTRAL;
  const months = monthsClause(schedule.months);
  const minutes = ascending(schedule.minutes);
  const hours = ascending(schedule.hours);
  const interval = intervalOf(minutes, hours);
  if (interval) return `${interval}${days && ` ${days}`}${months}`;
  const times = timesOf(minutes, hours);
  // `30 9 * * 1-5` is no interval and becomes «по будням в 9:30».
  return times ? `${days || 'каждый день'} в ${times}${months}` : NEUTRAL;
}

/**
 * Tries a step of minutes first, then a single minute in each hour, then a step of hours on the
 * hour. Null leaves the schedule to `timesOf`.
 */
function intervalOf(minutes: readonly number[], hours: readonly number[]): string | null {
  const everyHour = hours.length === ALL_HOURS;
  const minuteStep = stepOf(minutes, 59);
  if (minuteStep) {
    const every = describeEvery(minuteStep);
    if (everyHour) return every;
    const range = hoursRange(hours);
    return range && `${every} ${range}`;
  }
  const [minute = 0, ...more] = minutes;
  if (more.length > 0) return null;
  // `15 * * * *` becomes «каждый час в 15 минут». With only some hours there is no interval to
  // tell.
  if (minute > 0) return everyHour ? `каждый час в ${countedMinutes(minute)}` : null;
  const hourStep = stepOf(hours, 23);
  return hourStep === null ? null : describeEvery(hourStep * 60);
}

/** The step of a list that counts from 0 as far as it goes. */
function stepOf(values: readonly number[], highest: number): number | null {
  const [first, step] = values;
  // The length shows whether the list goes on to the end: a step of 15 up to 59 needs four values,
  // so 0, 15, 30 is refused. A single value has no step.
  if (first !== 0 || !step || values.length !== Math.floor(highest / step) + 1) return null;
  return values.every((value, place) => value === place * step) ? step : null;
}

function hoursRange(hours: readonly number[]): string | null {
  const [first = 0] = hours;
  const last = hours.at(-1) ?? first;
  // The hours are ascending and distinct, so they have no gap exactly when their span equals their
  // count: 9 to 17 is nine hours.
  return last - first + 1 === hours.length ? `с ${clockOf(first, 0)} до ${clockOf(last, 59)}` : null;
}

function timesOf([minute = 0, ...more]: readonly number[], hours: readonly number[]): string | null {
  if (more.length > 0 || hours.length > MAX_TIMES) return null;
  return lists.format(hours.map((hour) => clockOf(hour, minute)));
}

const clockOf = (hour: number, minute: number) => `${hour}:${String(minute).padStart(2, '0')}`;

/** Empty for every day, null for days that take too many words. */
function dayClause({ days, weekdays, months, anyDay, anyWeekday }: CronSchedule): string | null {
  const everyDate = days.size === 31;
  const everyWeekday = weekdays.size === 7;
  // Two restricted fields are met by either of them, unless one begins with "*": then both count.
  if (!anyDay && !anyWeekday) {
    // Either field is enough here, so one that covers everything makes it every day.
    if (everyDate || everyWeekday) return '';
    const [dates, names] = [monthDaysText(days), weekdaysText(weekdays)];
    return dates && names && `${dates} и ${names}`;
  }
  if (everyDate) return everyWeekday ? '' : weekdaysText(weekdays);
  if (!everyWeekday) return null;
  const dates = monthDaysText(days);
  // With restricted months «каждого месяца» would be wrong: `0 9 1 1 *` becomes «1-го числа в
  // 9:00, только в январе».
  return dates && months.size === ALL_MONTHS ? `${dates} каждого месяца` : dates;
}

function weekdaysText(weekdays: ReadonlySet<number>): string | null {
  const numbers = ascending(weekdays);
  // The numbers are sorted, so the joined text is the same however the expression listed them.
  if (numbers.join() === '1,2,3,4,5') return 'по будням';
  if (numbers.join() === '0,6') return 'по выходным';
  if (numbers.length > MAX_LISTED) return null;
  // Sunday is 0 and sorts first, but it is named at the end of the week: 0, 1, 3 becomes 1, 3, 0.
  const sundayLast = numbers[0] === 0 ? [...numbers.slice(1), 0] : numbers;
  return `по ${lists.format(sundayLast.map((number) => WEEKDAYS_ON[number] ?? ''))}`;
}

function monthDaysText(days: ReadonlySet<number>): string | null {
  return days.size > MAX_LISTED ? null : `${lists.format(ascending(days).map((day) => `${day}-го`))} числа`;
}

/**
 * Begins with its own comma, as it is put straight after the rest of the sentence.
 */
function monthsClause(months: ReadonlySet<number>): string {
  if (months.size === ALL_MONTHS) return '';
  return `, только в ${lists.format(ascending(months).map((month) => MONTHS_IN[month - 1] ?? ''))}`;
}

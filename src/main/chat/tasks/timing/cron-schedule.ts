/*
 * Reads five-field cron expressions and finds their next run. `parseCron` turns each field into a
 * set of numbers; `nextAfter` walks forward in wall-clock time and skips whole months, days and
 * hours that aren't in those sets. A wall-clock time is a number whose UTC parts show the local
 * time, hence the UTC getters, and `momentAt` turns it back into a real moment. `cronEvery` goes
 * the other way and makes an expression from an interval.
 */
import { type Result, refusal, success } from '../../../../shared/result.ts';
import { MINUTE_MS } from '../../../tools/task-limits.ts';
import { momentAt, wallClockAt } from './wall-clock.ts';

export interface CronSchedule {
  /** The five fields with single blanks between them. */
  readonly expression: string;
  readonly minutes: ReadonlySet<number>;
  readonly hours: ReadonlySet<number>;
  readonly days: ReadonlySet<number>;
  /**
   * January is 1 here but 0 in a `Date`, so `nextAfter` adds 1 before it looks a month up.
   */
  readonly months: ReadonlySet<number>;
  /** Sunday is 0. */
  readonly weekdays: ReadonlySet<number>;
  /** The field begins with "*", even if a step follows. */
  readonly anyDay: boolean;
  /**
   * The sets alone can't tell: `1-31` and `*` give the same days, but only the second counts as
   * unrestricted.
   */
  readonly anyWeekday: boolean;
}

interface Range {
  readonly lowest: number;
  readonly highest: number;
}

/**
 * Also where `*` starts and ends. Weekdays go up to 7, since Sunday may be written as 0 or 7.
 */
const RANGES = {
  minute: { lowest: 0, highest: 59 },
  hour: { lowest: 0, highest: 23 },
  day: { lowest: 1, highest: 31 },
  month: { lowest: 1, highest: 12 },
  weekday: { lowest: 0, highest: 7 },
} as const satisfies Record<string, Range>;

const FIVE_FIELDS =
  'A schedule has exactly five fields: minute hour day-of-month month day-of-week. Seconds are not supported; the shortest interval is one minute.';
const INVALID_FIELD =
  'The schedule has a field that is not valid: use numbers, *, ranges like 1-5, lists like 1,3 and steps like */5.';

/** The refusal is for the model that wrote the expression. */
export function parseCron(expression: string): Result<CronSchedule> {
  const fields = expression.trim().split(/\s+/);
  const [minute, hour, day, month, weekday] = fields;
  // An empty expression splits into one empty field, so it is refused here too.
  if (!(minute && hour && day && month && weekday) || fields.length > 5) return refusal(FIVE_FIELDS);

  const minutes = parseField(minute, RANGES.minute);
  const hours = parseField(hour, RANGES.hour);
  const days = parseField(day, RANGES.day);
  const months = parseField(month, RANGES.month);
  // 7 is folded to 0 only after this, so that `5-7` can be read as a rising range.
  const weekdays = parseField(weekday, RANGES.weekday);
  if (!(minutes && hours && days && months && weekdays)) return refusal(INVALID_FIELD);

  return success({
    expression: fields.join(' '),
    minutes,
    hours,
    days,
    months,
    weekdays: new Set([...weekdays].map((number) => number % 7)),
    anyDay: day.startsWith('*'),
    anyWeekday: weekday.startsWith('*'),
  });
}

/**
 * Joins the values of all items in a list; duplicates fall together, and one bad item makes the
 * whole field invalid.
 */
function parseField(text: string, range: Range): ReadonlySet<number> | null {
  const values = new Set<number>();
  for (const item of text.split(',')) {
    const span = parseItem(item, range);
    if (!span) return null;
    // `1-10/3` adds 1, 4, 7 and 10. The loop ends because `parseItem` lets no step below 1
    // through.
    for (let value = span.lowest; value <= span.highest; value += span.step) values.add(value);
  }
  return values;
}

function parseItem(item: string, { lowest, highest }: Range): (Range & { readonly step: number }) | null {
  const parts = /^(?:(?<every>\*)|(?<from>\d+)(?:-(?<to>\d+))?)(?:\/(?<step>\d+))?$/.exec(item)?.groups;
  if (!parts) return null;
  const { every, from, to, step } = parts;
  // A step needs `*` or a range to run through, so `5/10` is refused.
  if (step !== undefined && every === undefined && to === undefined) return null;

  const span = every ? { lowest, highest } : { lowest: Number(from), highest: Number(to ?? from) };
  // The middle comparison refuses ranges that run backwards, such as `22-2`.
  const inRange = lowest <= span.lowest && span.lowest <= span.highest && span.highest <= highest;
  return inRange && Number(step ?? 1) >= 1 ? { ...span, step: Number(step ?? 1) } : null;
}

const HOUR_MS = 60 * MINUTE_MS;
/** A leap day is found within eight years; only what never comes needs more. */
const SEARCH_STEPS = 5000;

/** The first moment after the given one; null when the schedule has none, as on a 31st of April. */
export function nextAfter(schedule: CronSchedule, after: number): number | null {
  let wallClock = nextWhole(MINUTE_MS, wallClockAt(after));
  // A 31st of April costs about 41 steps a year, 11 for the other months and 30 for the days of
  // April, so the search gives up after some 120 years.
  for (let step = 0; step < SEARCH_STEPS; step += 1) {
    const shown = new Date(wallClock);
    const [year, month, day] = [shown.getUTCFullYear(), shown.getUTCMonth(), shown.getUTCDate()];
    // `Date.UTC` counts months from 0, so `month + 1` is the next one, and after December it rolls
    // over into January.
    if (!schedule.months.has(month + 1)) wallClock = Date.UTC(year, month + 1);
    else if (!dayMatches(schedule, shown)) wallClock = Date.UTC(year, month, day + 1);
    else if (!schedule.hours.has(shown.getUTCHours())) wallClock = nextWhole(HOUR_MS, wallClock);
    else {
      // When the clock is set back, an hour is shown twice, and a wall-clock time in it can map to
      // a moment before `after`. The comparison skips such a moment, so the result always lies
      // ahead.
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

/**
 * Always moves on, even from a whole unit: 10:00 becomes 11:00 for hours.
 */
const nextWhole = (unitMs: number, wallClock: number) => (Math.floor(wallClock / unitMs) + 1) * unitMs;

/** The cron expression that resembles an interval most; null when it isn't a whole number of minutes. */
export function cronEvery(minutes: number): string | null {
  if (!Number.isInteger(minutes) || minutes < 1) return null;
  if (minutes < 60) return `*/${minutes} * * * *`;
  if (minutes < 120) return '0 * * * *';
  return minutes < 24 * 60 ? `0 */${Math.floor(minutes / 60)} * * *` : '0 0 * * *';
}

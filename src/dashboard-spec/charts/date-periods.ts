import type { Cell } from '../slices/slice-results.ts';
import { DATE_GRAINS } from '../vocabulary.ts';
import { isDateValue } from './label-order.ts';

type DateGrain = (typeof DATE_GRAINS)[number];

const DAY_MS = 24 * 60 * 60 * 1000;
/** The first of all days was a Thursday; weeks begin on Mondays. */
const DAYS_TO_MONDAY = 3;
/** So many dates have to lie alike in their periods to tell how long these are. */
const MIN_TELLING_DATES = 3;

interface DateParts {
  readonly year: number;
  /** From 0. */
  readonly month: number;
  /** Since 1970. */
  readonly day: number;
}

const partsOf = (year: number, month: number, date: number): DateParts => ({
  year,
  month,
  day: Date.UTC(year, month, date) / DAY_MS,
});

function datePartsOf(cell: Cell): DateParts | null {
  if (!isDateValue(cell)) return null;
  const text = String(cell);
  const [year = 0, second = 1, third = 1] = (text.match(/\d+/g) ?? []).map(Number);
  return partsOf(year, /q/i.test(text) ? (second - 1) * 3 : second - 1, third);
}

interface Period {
  readonly number: number;
  /** Days since it began. */
  readonly place: number;
}

const PERIODS: Readonly<Record<DateGrain, (date: DateParts) => Period>> = {
  day: ({ day }) => ({ number: day, place: 0 }),
  week({ day }) {
    const number = Math.floor((day + DAYS_TO_MONDAY) / 7);
    return { number, place: day + DAYS_TO_MONDAY - number * 7 };
  },
  month: ({ year, month, day }) => ({ number: year * 12 + month, place: day - partsOf(year, month, 1).day }),
  quarter({ year, month, day }) {
    const quarter = Math.floor(month / 3);
    return { number: year * 4 + quarter, place: day - partsOf(year, quarter * 3, 1).day };
  },
  year: ({ year, day }) => ({ number: year, place: day - partsOf(year, 0, 1).day }),
};

/** Neighbouring periods differ by 1; null for what is no date. */
export function periodNumber(cell: Cell, grain: DateGrain): number | null {
  const date = datePartsOf(cell);
  return date && PERIODS[grain](date).number;
}

/** The period for which each date of a column stands; null where some are no dates, or two share one. */
export function grainOfDates(cells: readonly Cell[], declared?: DateGrain): DateGrain | null {
  const filled = [...new Set(cells.filter((cell) => cell !== null))];
  const dates = filled.flatMap((cell) => datePartsOf(cell) ?? []);
  if (dates.length < filled.length) return null;
  const areApart = (grain: DateGrain) =>
    new Set(dates.map((date) => PERIODS[grain](date).number)).size === dates.length;
  if (declared) return areApart(declared) ? declared : null;
  if (dates.length < MIN_TELLING_DATES) return 'day';
  const nextDays = dates.map(({ day }) => new Date((day + 1) * DAY_MS));
  const followers = nextDays.map((next) => partsOf(next.getUTCFullYear(), next.getUTCMonth(), next.getUTCDate()));
  const lieAlike = (grain: DateGrain) =>
    new Set(dates.map((date) => PERIODS[grain](date).place)).size === 1 ||
    followers.every((next) => PERIODS[grain](next).place === 0);
  return DATE_GRAINS.findLast((grain) => areApart(grain) && lieAlike(grain)) ?? null;
}

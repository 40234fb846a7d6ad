import { cellsOf, columnOf } from '../../../dashboard-spec/charts/chart-columns.ts';
import { grainOfDates, periodNumber } from '../../../dashboard-spec/charts/date-periods.ts';
import { isDateValue } from '../../../dashboard-spec/charts/label-order.ts';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import { type DateGrain, parseDate } from '../formatting/dates.ts';

/** More would leave nothing to see of the others. */
const MAX_MISSING = 10_000;

interface DatePlaces {
  readonly cats: readonly Cell[];
  /** The period from each date to the next one; none where they may lie further apart. */
  readonly step?: DateGrain;
}

/** The dates of a column along an axis: in their order, with an empty place for each period that is missing. */
export function datePlaces(chart: ShownChart, id: string | undefined, dates: readonly Cell[]): DatePlaces {
  const ordered = inTimeOrder(dates);
  const grain = grainOf(chart, id);
  if (!grain) return { cats: ordered };
  const cats: Cell[] = [];
  let missing = 0;
  let last: { readonly date: Cell; readonly number: number } | null = null;
  for (const date of ordered) {
    const number = periodNumber(date, grain);
    const gap = last && number !== null ? number - last.number - 1 : 0;
    missing += gap;
    if (missing > MAX_MISSING) return { cats: ordered };
    for (let later = 1; later <= gap; later += 1) cats.push(laterDate(last!.date, grain, later));
    cats.push(date);
    if (number !== null) last = { date, number };
  }
  return { cats, step: grain };
}

/** What is no date stands at the beginning of time. */
function inTimeOrder(dates: readonly Cell[]): readonly Cell[] {
  const times = new Map(dates.map((date) => [date, parseDate(date)?.getTime() ?? 0]));
  return dates.toSorted((one, other) => times.get(one)! - times.get(other)!);
}

/** Nothing where dates between two others may have been left out, or where they don't stand for periods. */
function grainOf(chart: ShownChart, id: string | undefined): DateGrain | null | undefined {
  const { counted } = chart;
  if (counted) return counted.ranked || id === undefined ? undefined : counted.grains[id];
  const semantic = columnOf(chart, id)?.semantic;
  return semantic?.t === 'date' ? grainOfDates(cellsOf(chart, id).filter(isDateValue), semantic.grain) : undefined;
}

const MONTHS_IN = { month: 1, quarter: 3, year: 12 } as const;
const DAYS_IN = { day: 1, week: 7 } as const;

/** So many periods later; the end of a month leads to the ends of others. */
function laterDate(from: Cell, grain: DateGrain, periods: number): string {
  const date = parseDate(from)!;
  const [year, month, day] = [date.getFullYear(), date.getMonth(), date.getDate()];
  const isInMonths = grain === 'month' || grain === 'quarter' || grain === 'year';
  const lastDay = (of: number) => new Date(year, of + 1, 0).getDate();
  const later = isInMonths ? month + MONTHS_IN[grain] * periods : month;
  const found = isInMonths
    ? new Date(year, later, day === lastDay(month) ? lastDay(later) : Math.min(day, lastDay(later)))
    : new Date(year, month, day + DAYS_IN[grain] * periods);
  const digits = [found.getFullYear(), found.getMonth() + 1, found.getDate()];
  return digits.map((part) => String(part).padStart(2, '0')).join('-');
}

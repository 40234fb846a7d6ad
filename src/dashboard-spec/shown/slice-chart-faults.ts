/*
 * Checks whether a chart drawn from a slice would mislead, and says so in words for the author
 * and, for refusals, in a short Russian reason as well. Most checks only read the chart, but
 * `countHistogram` may set its `enc.y`, so what runs later sees the count. The others look for
 * missing values, for several rows on one point and for rows lost to a cut; `pointColumns` gives
 * them a common notion of what a point is.
 */
import {
  cellsOf,
  isNumericColumn,
  isSplitByColor,
  seriesColumn,
  valueColumns,
  yList,
} from '../charts/chart-columns.ts';
import { type ChartFault, refusal } from '../charts/chart-faults.ts';
import {
  type ChartType,
  GRID_CHART_TYPES,
  OBJECT_CHART_TYPES,
  SCATTER_CHART_TYPES,
  TIME_CHART_TYPES,
} from '../charts/chart-types.ts';
import { addsUp, joinOf, pointOf } from '../charts/joined-cells.ts';
import { isSum, type Slice, sliceOutputIds } from '../slices/slice.ts';
import type { ShownChart } from './shown-spec.ts';

/** A colour column divides their marks into series. */
const DIVISIBLE_TYPES: ReadonlySet<ChartType> = new Set([...TIME_CHART_TYPES, 'bar', 'bar_stacked']);

/** Gives a histogram of a slice's groups the column that tells how often each of them occurs. */
export function countHistogram(chart: ShownChart, name: string, slice: Slice): ChartFault | undefined {
  const { type, enc } = chart;
  if (type !== 'histogram' || yList(chart).length > 0 || !sliceOutputIds(slice).groups.includes(enc.x ?? '')) return;
  // Exactly one plain count will do. A count given as a share is a percentage, not a frequency,
  // and with two counts the choice would be arbitrary, so both cases end in the refusal.
  const [count, ...others] = slice.measures.filter(({ agg, share }) => agg === 'count' && !share);
  if (count && others.length === 0) {
    enc.y = count.id;
    return;
  }
  return refusal(
    `a histogram over "${enc.x}", a group of slice "${name}", would count each value once; set enc.y to a measure with "agg": "count"`,
    'не посчитано, сколько раз встречается каждое значение',
  );
}

/** Finds that there is nothing to draw: each group was counted, and none has a value. */
export function withoutValues(chart: ShownChart, name: string): ChartFault | undefined {
  // One filled cell in any value column is enough to pass, and 0 is a value. The check for no
  // columns is needed because `every` holds for an empty list; a chart without rows isn't a fault
  // here.
  const ids = valueColumns(chart);
  const isEmpty = (id: string) => cellsOf(chart, id).every((cell) => cell === null);
  if (chart.data.rows.length === 0 || ids.length === 0 || !ids.every(isEmpty)) return;
  return refusal(
    `slice "${name}" has no value in ${ids.map(quoted).join(', ')}; check its filter and the column that it measures`,
    'нет ни одного значения',
  );
}

/** What names a point of the chart; undefined where each row is a mark of its own. */
function pointColumns(chart: ShownChart): readonly string[] | undefined {
  const { type, enc } = chart;
  if (SCATTER_CHART_TYPES.has(type) || OBJECT_CHART_TYPES.has(type)) return undefined;
  // Unset columns become empty arrays, which `flat` removes. In grid types y is part of the place,
  // so two rows with the same x but another y don't collide.
  return [enc.x ?? [], seriesColumn(chart) ?? [], GRID_CHART_TYPES.has(type) ? yList(chart) : []].flat();
}

/** Finds points on which rows lie that no single number stands for. */
export function crowdedPoint(chart: ShownChart, name: string, slice: Slice): ChartFault | undefined {
  const { type, enc, counted } = chart;
  if (type === 'histogram' && isNumericColumn(chart, enc.x)) return crowdedRange(chart, name, slice);
  const place = pointColumns(chart);
  if (!place) return;
  // If the slice was cut, even values that could be summed are in doubt, as some of their rows are
  // missing; otherwise only columns without a way to join are.
  const doubtful = [...valueColumns(chart), enc.target ?? []].flat().filter((id) => counted?.cut || !joinOf(chart, id));
  if (doubtful.length === 0) return;
  const cells = place.map((id) => cellsOf(chart, id));
  const points = chart.data.rows.map((_, row) => pointOf(...cells.map((column) => column[row])));
  const crowded = doubtful.find((id) => {
    // Empty cells take no place: January with 5 and null is fine, while January with 5 and 7 gives
    // two filled cells on one distinct point, so the column is crowded.
    const filled = cellsOf(chart, id).flatMap((cell, row) => (cell === null ? [] : [points[row]]));
    return new Set(filled).size < filled.length;
  });
  if (crowded === undefined) return;

  const what = counted?.cut ? LOST_ROWS : `${aggregateOf(slice, crowded)} can't be put together`;
  const one = place.map(quoted).join(' and ');
  const undrawn = sliceOutputIds(slice).groups.filter((id) => !place.includes(id));
  // Colour is suggested only where it can tell the rows apart: the type divides into series, no
  // colour is set, there is one value column, and exactly one group is undrawn.
  const isDivisible = DIVISIBLE_TYPES.has(type) && !isSplitByColor(chart) && valueColumns(chart).length === 1;
  const division = isDivisible && undrawn.length === 1 ? `, or set enc.color to "${undrawn[0]}"` : '';
  return refusal(
    `slice "${name}" has several rows for one ${one}, and ${what}; group it by ${one} alone${division}`,
    'на одну точку приходится несколько строк',
  );
}

/** Tells what a chart of a cut slice may leave out without anybody noticing. */
export function lostRows(chart: ShownChart, name: string, slice: Slice): string[] {
  if (!chart.counted?.cut) return [];
  const { length } = chart.data.rows;
  if (slice.limit === undefined) {
    return [`slice "${name}" has more rows than the ${length} that are drawn; group it by less, or set its limit`];
  }
  const place = pointColumns(chart) ?? [];
  const undrawn = sliceOutputIds(slice).groups.filter((id) => !place.includes(id));
  const one = place.map(quoted).join(' and ');
  // With two columns naming a point, a lost pair looks like an empty place. With one, as in a
  // chart of the first ten, whole points are absent and no note is given.
  if (place.length > 1 && undrawn.length === 0) {
    return [
      `slice "${name}" is cut: a pair of ${one} beyond its limit looks as if there were none; leave the limit out, and choose by a filter`,
    ];
  }
  if (place.length === 0 || undrawn.length === 0) return [];
  return [
    `slice "${name}" is cut and goes by ${undrawn.map(quoted).join(', ')}, too: where one ${one} has several of them, only those within the limit are shown; group it by ${one} alone`,
  ];
}

const quoted = (id: string) => `"${id}"`;

const LOST_ROWS = 'what its limit has cut off is missing';

/** What keeps the values of a column from being put together. */
function aggregateOf({ measures }: Slice, id: string): string {
  // Asked only about columns that can't be joined or added up, so a sum that gets here is
  // described as percentages. An id that is no measure is quoted as it is.
  const measure = measures.find((one) => one.id === id);
  if (!measure) return quoted(id);
  return isSum(measure) ? 'percentages' : measure.agg;
}

/** A histogram adds up whatever falls into one of its ranges. */
function crowdedRange(chart: ShownChart, name: string, slice: Slice): ChartFault | undefined {
  // Only the first value column is weighed. One that can't be added up is refused before the cut
  // is looked at; one that can is still refused after a cut, because ranges would come out too
  // low.
  const [weight] = valueColumns(chart);
  if (weight === undefined) return;
  if (!addsUp(chart, weight)) {
    return refusal(
      `a histogram adds up what falls into a range, and ${aggregateOf(slice, weight)} can't be added up; set enc.y to a measure with "agg": "count"`,
      'значения нельзя складывать',
    );
  }
  if (!chart.counted?.cut) return;
  return refusal(
    `a histogram adds up what falls into a range of "${chart.enc.x}", and of slice "${name}" ${LOST_ROWS}; leave the limit out`,
    'посчитаны не все значения',
  );
}

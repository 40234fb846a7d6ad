import type { ShownChart } from '../shown/shown-spec.ts';
import type { Cell } from '../slices/slice-results.ts';
import { cellsOf, columnOf, distinctTexts, isNumericColumn, keysBySize, semanticTypeOf } from './chart-columns.ts';
import { isOtherBucket, isTotalLabel } from './chart-labels.ts';
import { BAR_CHART_TYPES } from './chart-types.ts';
import { PARTS_TOLERANCE, sizesByCategory } from './joined-cells.ts';
import { compareDates, looksOrdinal, sequenceRanks } from './label-order.ts';

/** Compares rows by their numbers; equal ones keep their order. */
function sortRows({ data }: ShownChart, compare: (one: number, other: number) => number) {
  data.rows = [...data.rows.keys()].sort(compare).map((row) => data.rows[row]!);
}

function byRank(cells: readonly Cell[], ranks: ReadonlyMap<string, number> | undefined) {
  const places = cells.map((cell) => ranks?.get(String(cell)) ?? 0);
  // Two open ranges differ by NaN, which sorting takes for equal.
  return (one: number, other: number) => places[one]! - places[other]!;
}

/** Puts days, months and the like in their order around the circle; tells whether they are any. */
export function sortCircleByRank(chart: ShownChart): boolean {
  const { type, enc } = chart;
  if (type !== 'circular_bar' || semanticTypeOf(chart, enc.x) === 'date') return false;
  const labels = cellsOf(chart, enc.x);
  const ranks = sequenceRanks(labels);
  if (ranks) sortRows(chart, byRank(labels, ranks));
  return ranks !== undefined;
}

/** Puts the largest bars first, unless their categories have an order of their own; tells whether any moved. */
export function sortBarsDescending(chart: ShownChart): boolean {
  const semantic = columnOf(chart, chart.enc.x)?.semantic;
  if (!BAR_CHART_TYPES.has(chart.type) || !semantic || semantic.t === 'date') return false;
  if (semantic.t === 'category' && semantic.ordinal) return false;
  const labels = cellsOf(chart, chart.enc.x);
  const categories = distinctTexts(labels);
  if (looksOrdinal(categories)) return false;
  const sorted = keysBySize(sizesByCategory(chart)).filter((label) => !isOtherBucket(label));
  sorted.push(...categories.filter(isOtherBucket));
  if (sorted.every((label, index) => label === categories[index])) return false;
  sortRows(chart, byRank(labels, new Map(sorted.map((label, place) => [label, place]))));
  return true;
}

/** Puts the total of a waterfall behind all its parts: slices go by the alphabet. */
export function sortTotalLast(chart: ShownChart) {
  if (chart.type !== 'waterfall') return;
  const sizes = sizesByCategory(chart);
  const [total, ...others] = [...sizes.keys()].filter(isTotalLabel);
  if (total === undefined || others.length > 0) return;
  const whole = sizes.get(total) ?? 0;
  const parts = [...sizes.values()].reduce((sum, size) => sum + size, -whole);
  // Another total is what the changes begin with.
  if (Math.abs(parts - whole) > PARTS_TOLERANCE * Math.abs(whole)) return;
  sortRows(chart, byRank(cellsOf(chart, chart.enc.x), new Map([[total, 1]])));
}

/** Puts the steps of a connected scatter in the order of its path. */
export function sortPath(chart: ShownChart) {
  const { order } = chart.enc;
  if (chart.type !== 'connected_scatter') return;
  const steps = cellsOf(chart, order);
  if (semanticTypeOf(chart, order) === 'date') {
    sortRows(chart, (one, other) => compareDates(steps[one]!, steps[other]!));
  } else if (isNumericColumn(chart, order)) {
    sortRows(chart, (one, other) => Number(steps[one]) - Number(steps[other]));
  } else sortRows(chart, byRank(steps, sequenceRanks(steps)));
}

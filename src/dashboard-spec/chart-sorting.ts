import {
  cellsOf,
  columnOf,
  distinctTexts,
  isNumericColumn,
  keysBySize,
  semanticTypeOf,
  sumOrNull,
  totalsByLabel,
  valueColumns,
} from './chart-columns.ts';
import { isOtherBucket } from './chart-labels.ts';
import { BAR_CHART_TYPES } from './chart-types.ts';
import { compareDates, looksOrdinal, sequenceRanks } from './label-order.ts';
import type { ShownChart } from './shown-spec.ts';
import type { Cell } from './slice-results.ts';

/** Rows with equal cells keep their order. */
function sortRows({ data }: ShownChart, cells: readonly Cell[], compare: (one: Cell, other: Cell) => number) {
  const rows = data.rows.map((row, index) => ({ row, cell: cells[index] ?? null }));
  data.rows = rows.toSorted((one, other) => compare(one.cell, other.cell)).map(({ row }) => row);
}

const byRank = (ranks: ReadonlyMap<string, number> | undefined) => {
  const rankOf = (cell: Cell) => ranks?.get(String(cell)) ?? 0;
  // An open range differs from itself by NaN.
  return (one: Cell, other: Cell) => (rankOf(one) === rankOf(other) ? 0 : rankOf(one) - rankOf(other));
};

/** Puts days, months and the like in their order around the circle; tells whether they are any. */
export function sortCircleByRank(chart: ShownChart): boolean {
  const { type, enc } = chart;
  if (type !== 'circular_bar' || semanticTypeOf(chart, enc.x) === 'date') return false;
  const labels = cellsOf(chart, enc.x);
  const ranks = sequenceRanks(labels);
  if (ranks) sortRows(chart, labels, byRank(ranks));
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
  const columns = valueColumns(chart).map((id) => cellsOf(chart, id));
  const sums = chart.data.rows.map((_, row) => sumOrNull(columns.map((cells) => cells[row] ?? null)));
  const sorted = keysBySize(totalsByLabel(labels.map(String), sums)).filter((label) => !isOtherBucket(label));
  sorted.push(...categories.filter(isOtherBucket));
  if (sorted.every((label, index) => label === categories[index])) return false;
  sortRows(chart, labels, byRank(new Map(sorted.map((label, place) => [label, place]))));
  return true;
}

/** Puts the steps of a connected scatter in the order of its path. */
export function sortPath(chart: ShownChart) {
  const { order } = chart.enc;
  if (chart.type !== 'connected_scatter') return;
  const steps = cellsOf(chart, order);
  if (semanticTypeOf(chart, order) === 'date') sortRows(chart, steps, compareDates);
  else if (isNumericColumn(chart, order)) sortRows(chart, steps, (one, other) => Number(one) - Number(other));
  else sortRows(chart, steps, byRank(sequenceRanks(steps)));
}

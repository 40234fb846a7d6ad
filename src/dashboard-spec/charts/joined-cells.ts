import type { Counted, ShownChart } from '../shown/shown-spec.ts';
import type { Cell } from '../slices/slice-results.ts';
import { AMOUNT_SEMANTIC_TYPES } from '../vocabulary.ts';
import { cellsOf, semanticTypeOf, seriesColumn, sumOrNull, valueColumns } from './chart-columns.ts';

/** Parts may differ from their whole by so much of it: they are rounded. */
export const PARTS_TOLERANCE = 0.005;

/** What several rows on one point of a chart become. */
export type Join = Counted['joins'][string];

/** Null where the cells of a column can't be put together: no average comes of averages. */
export function joinOf(chart: ShownChart, columnId: string): Join | null {
  if (chart.counted) return chart.counted.joins[columnId] ?? null;
  return AMOUNT_SEMANTIC_TYPES.has(semanticTypeOf(chart, columnId) ?? '') ? 'sum' : null;
}

/** Whether the values of a column mean something when they are added up. */
export const addsUp = (chart: ShownChart, columnId: string) => joinOf(chart, columnId) === 'sum';

/** The one number that is drawn for several cells; null for none. */
export function joinCells(join: Join | null, cells: readonly Cell[]): number | null {
  const numbers = cells.filter((cell) => typeof cell === 'number');
  switch (join) {
    case 'sum':
      return sumOrNull(numbers);
    case 'min':
    case 'max':
      return numbers.reduce<number | null>((found, cell) => Math[join](found ?? cell, cell), null);
    case null:
      // Only dashboards that don't say how they were counted come here with several.
      return numbers.at(-1) ?? null;
  }
}

/** The one number of each point: `points` names that of each row. */
export function joinedByPoint(
  chart: ShownChart,
  columnId: string,
  points: readonly string[],
): ReadonlyMap<string, number | null> {
  const cellsOfPoint = new Map<string, Cell[]>();
  for (const [row, cell] of cellsOf(chart, columnId).entries()) {
    const point = points[row] ?? '';
    const cells = cellsOfPoint.get(point);
    if (cells) cells.push(cell);
    else cellsOfPoint.set(point, [cell]);
  }
  const join = joinOf(chart, columnId);
  return new Map([...cellsOfPoint].map(([point, cells]) => [point, joinCells(join, cells)]));
}

/** Names a point by what its rows have in common. */
export const pointOf = (...cells: readonly (Cell | undefined)[]) =>
  JSON.stringify(cells.map((cell) => (cell === null ? null : String(cell))));

/** How much stands at each category, over all columns of values; in the order of their first rows. */
export function sizesByCategory(chart: ShownChart): Map<string, number> {
  const series = cellsOf(chart, seriesColumn(chart));
  const categories = cellsOf(chart, chart.enc.x).map(String);
  const points = categories.map((category, row) => pointOf(category, series[row]));
  const categoryOf = new Map(points.map((point, row) => [point, categories[row] ?? '']));
  const sizes = new Map(categories.map((category) => [category, 0]));
  for (const id of valueColumns(chart)) {
    for (const [point, value] of joinedByPoint(chart, id, points)) {
      const category = categoryOf.get(point) ?? '';
      sizes.set(category, (sizes.get(category) ?? 0) + (value ?? 0));
    }
  }
  return sizes;
}

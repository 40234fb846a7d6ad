import { cellsOf, columnOf, isSplitByColor, yList } from '../../../dashboard-spec/charts/chart-columns.ts';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import { cellAt, titleOf } from './chart-model.ts';
import { withNames } from './chart-names.ts';

/** What a click on a drawn chart names. */
export type ChartPick =
  | { readonly row: number }
  | { readonly rows: readonly number[] }
  /** As the category's axis writes it. */
  | { readonly category: string };

/** The rows behind a click, as far as the chart still has them. */
export function pickedRows(chart: ShownChart, pick: ChartPick): readonly number[] {
  const { rows } = chart.data;
  if ('row' in pick) return rows[pick.row] ? [pick.row] : [];
  if ('rows' in pick) return pick.rows.filter((row) => rows[row]);
  const names = cellsOf(withNames(chart), chart.enc.x);
  return names.flatMap((name, row) => (String(name) === pick.category ? row : []));
}

/** A point of a chart, as a model is told of it. */
export interface ChartPoint {
  readonly series?: string;
  readonly category?: string;
  readonly value?: Cell;
  readonly filter?: string;
}

/** The column that tells a chart's points apart. */
export const stepColumn = ({ type, enc }: ShownChart) => (type === 'connected_scatter' ? enc.order : enc.x);

/** Null where the rows don't stand at one point. */
export function pointOfRows(chart: ShownChart, picked: Iterable<number>): ChartPoint | null {
  const rows = [...picked].sort((one, other) => one - other);
  const { enc } = chart;
  const step = stepColumn(chart);
  const [first] = rows;
  if (first === undefined || !chart.data.rows[first]) return null;

  const stepCell = cellAt(chart, first, step);
  const category = stepCell === null ? undefined : String(stepCell);
  const stepFilter = category === undefined ? [] : [`${titleOf(chart, step)} = ${category}`];
  if (rows.length > 1) {
    if (rows.some((row) => String(cellAt(chart, row, step)) !== String(stepCell))) return null;
    return { ...(category !== undefined && { category }), ...(stepFilter.length > 0 && { filter: stepFilter[0]! }) };
  }

  const values = enc.y === undefined ? [enc.value ?? []].flat() : yList(chart);
  const [value] = values.length === 1 ? values : [];
  const color = isSplitByColor(chart) && columnOf(chart, enc.color) ? enc.color : undefined;
  const colorCell = cellAt(chart, first, color);
  const colorText = colorCell === null ? undefined : String(colorCell);
  const series = color === undefined ? value && titleOf(chart, value) : colorText;
  const filter = [...stepFilter, ...(colorText === undefined ? [] : [`${titleOf(chart, color)} = ${colorText}`])];
  return {
    ...(series !== undefined && { series }),
    ...(category !== undefined && { category }),
    ...(value !== undefined && { value: cellAt(chart, first, value) }),
    ...(filter.length > 0 && { filter: filter.join(', ') }),
  };
}

/** The rows that stand at a point. */
export const rowsAt = (chart: ShownChart, { category, series, value }: ChartPoint): readonly number[] =>
  [...chart.data.rows.keys()].filter((row) => {
    const at = pointOfRows(chart, [row]);
    return at?.category === category && (series === undefined || (at?.series === series && at.value === value));
  });

import type { ShownChart, ShownColumn } from '../shown/shown-spec.ts';
import type { Cell } from '../slices/slice-results.ts';
import { NUMERIC_SEMANTIC_TYPES } from '../vocabulary.ts';
import { GRID_CHART_TYPES, ONE_SERIES_CHART_TYPES, VALUE_CHART_TYPES } from './chart-types.ts';

export const columnOf = ({ data }: ShownChart, id: string | undefined): ShownColumn | undefined =>
  data.columns.find((column) => column.id === id);

export const titleOfColumn = (chart: ShownChart, id: string) => columnOf(chart, id)?.title || id;

export const semanticTypeOf = (chart: ShownChart, id: string | undefined) => columnOf(chart, id)?.semantic.t;

export const isNumericColumn = (chart: ShownChart, id: string | undefined) =>
  NUMERIC_SEMANTIC_TYPES.has(semanticTypeOf(chart, id) ?? '');

/** Of a column that there isn't, none. */
export function cellsOf({ data }: ShownChart, id: string | undefined): Cell[] {
  const position = data.columns.findIndex((column) => column.id === id);
  return position < 0 ? [] : data.rows.map((row) => row[position] ?? null);
}

export const yList = ({ enc }: ShownChart): readonly string[] => [enc.y ?? []].flat();

export function setY({ enc }: ShownChart, ids: readonly string[]) {
  enc.y = Array.isArray(enc.y) ? [...ids] : ids[0];
}

/** The columns that hold the numbers a chart draws. */
export function valueColumns(chart: ShownChart): readonly string[] {
  const { type, enc } = chart;
  if (VALUE_CHART_TYPES.has(type) && enc.value !== undefined) return [enc.value];
  return GRID_CHART_TYPES.has(type) ? [] : yList(chart);
}

export const isSplitByColor = ({ enc }: ShownChart) => enc.color !== undefined && enc.color !== enc.x;

/** The column whose values are the series of a chart; undefined where its columns of values are. */
export const seriesColumn = (chart: ShownChart) =>
  isSplitByColor(chart) && valueColumns(chart).length === 1 && !ONE_SERIES_CHART_TYPES.has(chart.type)
    ? chart.enc.color
    : undefined;

export const distinctTexts = (cells: readonly Cell[]) => [...new Set(cells.map(String))];

export const isNegative = (cell: Cell | undefined) => typeof cell === 'number' && cell < 0;

export function sumOrNull(cells: readonly Cell[]): number | null {
  const numbers = cells.filter((cell) => typeof cell === 'number');
  return numbers.length === 0 ? null : numbers.reduce((sum, number) => sum + number, 0);
}

/** What stands beside each label, added up; labels in the order of their first rows. */
export function totalsByLabel(labels: readonly string[], cells: readonly Cell[]): Map<string, number> {
  const totals = new Map<string, number>();
  for (const [row, label] of labels.entries()) {
    const cell = cells[row];
    totals.set(label, (totals.get(label) ?? 0) + (typeof cell === 'number' ? cell : 0));
  }
  return totals;
}

/** Largest first; equal ones keep their order. */
export const keysBySize = (sizes: ReadonlyMap<string, number>) =>
  [...sizes].toSorted(([, one], [, other]) => other - one).map(([key]) => key);

/** Whether columns are known to count different things. Nothing is known of a plain number. */
export function haveRivalUnits(chart: ShownChart, ids: readonly string[]): boolean {
  const kinds = new Set<string>();
  const units = new Set<string>();
  for (const id of ids) {
    const semantic = columnOf(chart, id)?.semantic;
    const unit = semantic && 'unit' in semantic && semantic.unit;
    if (unit) units.add(unit);
    if (semantic && semantic.t !== 'number') kinds.add(semantic.t);
    else if (unit) kinds.add('count');
  }
  return kinds.size > 1 || units.size > 1;
}

/** Whether numbers of these columns can stand in one sum. */
export function haveOneUnit(chart: ShownChart, ids: readonly string[]): boolean {
  const units = ids.map((id) => JSON.stringify(Object.entries(columnOf(chart, id)?.semantic ?? {}).toSorted()));
  return new Set(units).size <= 1;
}

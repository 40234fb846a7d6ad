import {
  cellsOf,
  columnOf,
  isSplitByColor,
  titleOfColumn,
  valueColumns,
} from '../../../dashboard-spec/charts/chart-columns.ts';
import { MAX_LINES } from '../../../dashboard-spec/charts/chart-limits.ts';
import { type ChartType, SCATTER_CHART_TYPES } from '../../../dashboard-spec/charts/chart-types.ts';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { NUMERIC_SEMANTIC_TYPES } from '../../../dashboard-spec/vocabulary.ts';
import { parseDate } from '../formatting/dates.ts';

export interface ChartSeries {
  readonly name: string;
  /** One for each category. */
  readonly values: readonly (number | null)[];
}

/** A chart's table, as categories with the series that belong to them. */
export interface ChartModel {
  readonly chart: ShownChart;
  /** In drawing order. */
  readonly cats: readonly Cell[];
  readonly series: readonly ChartSeries[];
  readonly xSem: Semantic;
  readonly ySem: Semantic;
  /** More than one series. */
  readonly multi: boolean;
}

const NUMBER: Semantic = { t: 'number' };

export const semanticOf = (chart: ShownChart, id: string | undefined): Semantic =>
  columnOf(chart, id)?.semantic ?? NUMBER;

export const titleOf = (chart: ShownChart, id: string | undefined) =>
  id === undefined ? '' : titleOfColumn(chart, id);

/** -1 where there is no such column. */
export const columnAt = ({ data }: ShownChart, id: string | undefined) =>
  data.columns.findIndex((column) => column.id === id);

export const cellAt = (chart: ShownChart, row: number, id: string | undefined): Cell =>
  chart.data.rows[row]?.[columnAt(chart, id)] ?? null;

export const toNumber = (cell: Cell | undefined) => (typeof cell === 'number' && Number.isFinite(cell) ? cell : null);

export const isDate = ({ t }: Semantic): boolean => t === 'date';

const NAMELESS = 'пусто';

/** As a chart is drawn: cells that would name something and are empty are named, too. */
export function withNames(chart: ShownChart): ShownChart {
  const { columns, rows } = chart.data;
  const missing = columns.map(({ semantic }) => (NUMERIC_SEMANTIC_TYPES.has(semantic.t) ? null : NAMELESS));
  return { ...chart, data: { columns, rows: rows.map((row) => missing.map((name, place) => row[place] ?? name)) } };
}

export function buildModel(chart: ShownChart): ChartModel {
  const { enc, data } = chart;
  const values = valueColumns(chart).map((id) => ({ id, place: columnAt(chart, id) }));
  const xPlace = columnAt(chart, enc.x);
  const colorPlace = isSplitByColor(chart) && values.length === 1 ? columnAt(chart, enc.color) : -1;

  const cats = new Map<string, { readonly cell: Cell; readonly place: number }>();
  const rows = data.rows.map((row) => {
    const cell = xPlace < 0 ? '' : (row[xPlace] ?? null);
    const key = String(cell);
    const known = cats.get(key) ?? { cell, place: cats.size };
    cats.set(key, known);
    return { row, place: known.place };
  });

  const series = new Map<string, { readonly name: string; readonly values: (number | null)[] }>();
  const seriesOf = (key: string, name: string) => {
    const known = series.get(key) ?? { name, values: Array.from({ length: cats.size }, () => null) };
    series.set(key, known);
    return known.values;
  };
  if (colorPlace < 0) for (const { id } of values) seriesOf(id, titleOf(chart, id));
  for (const { row, place } of rows) {
    const color = colorPlace < 0 ? null : String(row[colorPlace] ?? null);
    for (const value of values) {
      const own = color === null ? seriesOf(value.id, '') : seriesOf(color, color);
      own[place] = toNumber(row[value.place]);
    }
  }

  const xSem = semanticOf(chart, enc.x);
  const model = {
    chart,
    cats: [...cats.values()].map(({ cell }) => cell),
    series: [...series.values()],
    xSem,
    ySem: semanticOf(chart, values[0]?.id),
    multi: series.size > 1,
  };
  return isDate(xSem) ? inTimeOrder(model) : model;
}

/** What is no date stands at the beginning of time. */
function inTimeOrder(model: ChartModel): ChartModel {
  const times = model.cats.map((cat) => parseDate(cat)?.getTime() ?? 0);
  const order = [...times.keys()].sort((one, other) => times[one]! - times[other]!);
  const arranged = <Item>(items: readonly Item[]) => order.map((place) => items[place]!);
  return {
    ...model,
    cats: arranged(model.cats),
    series: model.series.map(({ name, values }) => ({ name, values: arranged(values) })),
  };
}

/** They colour their marks by rules of their own. */
const OWN_COLORS: ReadonlySet<ChartType> = new Set<ChartType>([
  ...(['boxplot', 'bullet', 'histogram', 'waterfall', 'funnel'] as const),
  ...(['heatmap', 'correlogram', 'treemap', 'sunburst'] as const),
]);

/** At least 1; 2 stands for several that share a column. */
export function seriesCount(chart: ShownChart): number {
  const { type, data } = chart;
  if (OWN_COLORS.has(type)) return 1;
  if (isSplitByColor(chart)) return 2;
  if (type === 'radar') return data.rows.length;
  if (type === 'parallel') return data.rows.length <= MAX_LINES ? data.rows.length : 1;
  return Math.max(1, valueColumns(chart).length);
}

/** The names that a chart tells apart by their colours, one for each row. */
export function categoriesOf(chart: ShownChart): readonly string[] {
  const { type, enc } = chart;
  const textsOf = (id: string | undefined) => cellsOf(chart, id).map(String);
  if (OWN_COLORS.has(type)) return [];
  if (columnOf(chart, enc.color)) return textsOf(enc.color);
  if (type === 'radar' || type === 'parallel') return textsOf(enc.x);
  const values = valueColumns(chart);
  if (values.length > 1) return values.map((id) => titleOf(chart, id));
  if (SCATTER_CHART_TYPES.has(type) || isDate(semanticOf(chart, enc.x))) return [];
  return textsOf(enc.x);
}

interface KeyOptions {
  /** Up to so many values, each gets its label. */
  readonly allIfFew?: number;
  /** Of a run of dates the last and the largest value count. */
  readonly time?: boolean;
  /** How many of the largest count. */
  readonly top?: number;
}

/** The places of the values that a reader wants to see written. */
export function keyIndexes(
  values: readonly (number | null)[],
  mode: ShownChart['labels'],
  { allIfFew, time, top = 3 }: KeyOptions = {},
): ReadonlySet<number> {
  if (mode === 'none') return new Set();
  if (mode === 'all' || (allIfFew !== undefined && values.length <= allIfFew)) return new Set(values.keys());
  const known = values.flatMap((value, place) => (value === null ? [] : [{ value, place }]));
  const bySize = (size: (value: number) => number) =>
    known.toSorted((one, other) => size(other.value) - size(one.value));
  const keys = time ? [...known.slice(-1), ...bySize((value) => value).slice(0, 1)] : bySize(Math.abs).slice(0, top);
  return new Set(keys.map(({ place }) => place));
}

/** Of each category, over all series that are shown. */
export function totals(
  { cats, series }: Pick<ChartModel, 'cats' | 'series'>,
  hidden: ReadonlySet<string>,
): readonly number[] {
  const shown = series.filter(({ name }) => !hidden.has(name));
  return cats.map((_, place) => shown.reduce((sum, { values }) => sum + (values[place] ?? 0), 0));
}

export function extent(values: readonly (number | null)[]): readonly [number, number] {
  let smallest = Number.POSITIVE_INFINITY;
  let largest = Number.NEGATIVE_INFINITY;
  for (const value of values) {
    if (value === null || !Number.isFinite(value)) continue;
    smallest = Math.min(smallest, value);
    largest = Math.max(largest, value);
  }
  return smallest <= largest ? [smallest, largest] : [0, 0];
}

/** Of the largest one, whichever its sign. */
export const magnitudeOf = (values: readonly (number | null)[]) => Math.max(...extent(values).map(Math.abs));

export const highlighted = ({ highlight }: ShownChart, name: Cell) => highlight?.values.includes(String(name)) ?? false;

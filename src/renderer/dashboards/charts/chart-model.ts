import {
  cellsOf,
  columnOf,
  haveRivalUnits,
  isSplitByColor,
  seriesColumn,
  titleOfColumn,
  valueColumns,
} from '../../../dashboard-spec/charts/chart-columns.ts';
import { MAX_LINES } from '../../../dashboard-spec/charts/chart-limits.ts';
import {
  type ChartType,
  GRID_CHART_TYPES,
  OBJECT_CHART_TYPES,
  SCATTER_CHART_TYPES,
  VALUE_CHART_TYPES,
} from '../../../dashboard-spec/charts/chart-types.ts';
import { addsUp, joinedByPoint, pointOf } from '../../../dashboard-spec/charts/joined-cells.ts';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import type { DateGrain } from '../formatting/dates.ts';
import { datePlaces } from './date-places.ts';

export interface ChartSeries {
  readonly name: string;
  readonly semantic: Semantic;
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
  /** What all series have in common; a plain number where they count different things. */
  readonly ySem: Semantic;
  /** More than one series. */
  readonly multi: boolean;
  /** The period from each category to the next, which may have no values; nothing where they aren't so regular. */
  readonly step?: DateGrain;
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

/** They show parts side by side: dates are names there, not places on an axis. */
const hasAxis = ({ type }: ShownChart) => !VALUE_CHART_TYPES.has(type) || GRID_CHART_TYPES.has(type);

/** Each once, by its text. */
export function distinctCells(cells: readonly Cell[]): readonly Cell[] {
  const found = new Map<string, Cell>();
  for (const cell of cells) if (!found.has(String(cell))) found.set(String(cell), cell);
  return [...found.values()];
}

/** The category of each row. */
const namesOf = (chart: ShownChart): readonly Cell[] =>
  columnOf(chart, chart.enc.x) ? cellsOf(chart, chart.enc.x) : chart.data.rows.map(() => '');

export function buildModel(chart: ShownChart): ChartModel {
  const { enc } = chart;
  const xSem = semanticOf(chart, enc.x);
  const names = distinctCells(namesOf(chart));
  const { cats, step } = isDate(xSem) && hasAxis(chart) ? datePlaces(chart, enc.x, names) : { cats: names };

  const values = valueColumns(chart);
  const color = seriesColumn(chart);
  const series = columnOf(chart, color)
    ? seriesByColor(chart, cats, cellsOf(chart, color))
    : values.map((id) => ({
        name: titleOf(chart, id),
        semantic: semanticOf(chart, id),
        values: valuesAt({ chart, cats }, id),
      }));
  const ySem = haveRivalUnits(chart, values) ? NUMBER : semanticOf(chart, values[0]);
  return { chart, cats, series, xSem, ySem, multi: series.length > 1, ...(step && { step }) };
}

/** What a column holds at each category. */
export function valuesAt({ chart, cats }: Pick<ChartModel, 'chart' | 'cats'>, id: string): ChartSeries['values'] {
  const joined = joinedByPoint(chart, id, namesOf(chart).map(String));
  return cats.map((cat) => joined.get(String(cat)) ?? null);
}

function seriesByColor(chart: ShownChart, cats: readonly Cell[], colors: readonly Cell[]): readonly ChartSeries[] {
  const points = namesOf(chart).map((name, row) => pointOf(name, colors[row]));
  const [value] = valueColumns(chart);
  const joined = joinedByPoint(chart, value!, points);
  return distinctCells(colors).map((color) => ({
    name: String(color),
    semantic: semanticOf(chart, value),
    values: cats.map((cat) => joined.get(pointOf(cat, color)) ?? null),
  }));
}

/** A whole is a hundred percent, and parts are rounded. */
const LEAST_REST = 0.05;

/** What lacks to the whole where parts are shares and not all of them were counted; else nothing. */
export function restOfShares({ enc, counted }: ShownChart, parts: readonly (number | null)[]): number {
  if (!counted?.cut || enc.value === undefined || !counted.shares.includes(enc.value)) return 0;
  const rest = 100 - parts.reduce<number>((sum, part) => sum + (part ?? 0), 0);
  return rest < LEAST_REST ? 0 : rest;
}

/** Whether a part of all that is drawn can be told. */
export function isWhole(chart: ShownChart): boolean {
  const { counted, drawn } = chart;
  if (drawn) return false;
  return !counted || (!counted.cut && valueColumns(chart).every((id) => addsUp(chart, id)));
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
  const color = isSplitByColor(chart) && !OBJECT_CHART_TYPES.has(type) ? seriesColumn(chart) : enc.color;
  if (columnOf(chart, color)) return textsOf(color);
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

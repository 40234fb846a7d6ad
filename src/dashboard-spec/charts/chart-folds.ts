import type { ShownChart, ShownColumn } from '../shown/shown-spec.ts';
import type { Cell } from '../slices/slice-results.ts';
import {
  cellsOf,
  columnOf,
  haveOneUnit,
  isSplitByColor,
  keysBySize,
  setY,
  sumOrNull,
  totalsByLabel,
  yList,
} from './chart-columns.ts';
import { isOtherBucket } from './chart-labels.ts';
import { MAX_BAR_CATEGORIES, MAX_LINES } from './chart-limits.ts';
import { LINE_CHART_TYPES } from './chart-types.ts';
import { codeAncestors } from './label-codes.ts';

const OTHER_BUCKET = 'Прочее';

/** Whether the values of a column mean something when they are added up. */
export type AddsUp = (columnId: string) => boolean;

/** What became of the smallest. */
const fate = (folded: boolean) => (folded ? `folded into «${OTHER_BUCKET}»` : 'hidden (their values do not add up)');

const magnitude = (cell: Cell) => (typeof cell === 'number' ? Math.abs(cell) : null);

/** A row that holds only these cells, by column. */
const rowOf = (columns: readonly ShownColumn[], cells: ReadonlyMap<string | undefined, Cell>) =>
  columns.map(({ id }) => cells.get(id) ?? null);

/** Keeps the largest of many bars, and tells what became of the others. */
export function foldBarTail(chart: ShownChart, addsUp: AddsUp): string {
  const { enc, data } = chart;
  const [value, ...others] = yList(chart);
  if (value === undefined || others.length > 0 || isSplitByColor(chart)) return '';
  const labels = cellsOf(chart, enc.x).map(String);
  const totals = totalsByLabel(labels, cellsOf(chart, value));
  if (totals.size <= MAX_BAR_CATEGORIES) return '';
  // A code's value holds those of the codes below it.
  const isNested = [...totals.keys()].some((label) => codeAncestors(label).some((code) => totals.has(code)));
  const folds = addsUp(value) && !isNested;
  const ranked = keysBySize(totals).filter((label) => !isOtherBucket(label));
  const kept = new Set(ranked.slice(0, folds ? MAX_BAR_CATEGORIES - 1 : MAX_BAR_CATEGORIES));
  data.rows = data.rows.filter((_, row) => kept.has(labels[row] ?? ''));
  const rest = [...totals].filter(([label]) => !kept.has(label));
  if (folds) {
    const sum = rest.reduce((total, [, size]) => total + size, 0);
    const cells = new Map<string | undefined, Cell>([
      [value, sum],
      [enc.x, OTHER_BUCKET],
    ]);
    data.rows.push(rowOf(data.columns, cells));
  }
  return `, the ${rest.length} smallest ${fate(folds)}`;
}

function freeColumnId(chart: ShownChart, base: string): string {
  let id = base;
  for (let count = 2; columnOf(chart, id); count += 1) id = `${base}_${count}`;
  return id;
}

function foldColumns(chart: ShownChart, addsUp: AddsUp): string[] {
  const lines = yList(chart);
  if (lines.length <= MAX_LINES) return [];
  const sizes = new Map(lines.map((id) => [id, sumOrNull(cellsOf(chart, id).map(magnitude)) ?? 0]));
  const folds = lines.every(addsUp) && haveOneUnit(chart, lines);
  const kept = new Set(keysBySize(sizes).slice(0, folds ? MAX_LINES - 1 : MAX_LINES));
  const rest = lines.filter((id) => !kept.has(id));
  const shown = lines.filter((id) => kept.has(id));
  if (folds) {
    const id = freeColumnId(chart, 'other');
    const folded = rest.map((line) => cellsOf(chart, line));
    const semantic = columnOf(chart, lines[0])?.semantic ?? { t: 'number' };
    const { columns, rows } = chart.data;
    chart.data = {
      columns: [...columns, { id, title: OTHER_BUCKET, semantic }],
      rows: rows.map((cells, row) => [...cells, sumOrNull(folded.map((column) => column[row] ?? null))]),
    };
    shown.push(id);
  }
  setY(chart, shown);
  return [`${lines.length} lines, more than ${MAX_LINES}; the ${rest.length} smallest ${fate(folds)}`];
}

function foldColors(chart: ShownChart, addsUp: AddsUp): string[] {
  const { enc, data } = chart;
  const [value] = yList(chart);
  const colors = cellsOf(chart, enc.color).map(String);
  const values = cellsOf(chart, value);
  const sizes = totalsByLabel(colors, values.map(magnitude));
  if (value === undefined || sizes.size <= MAX_LINES) return [];
  const folds = addsUp(value);
  const ranked = keysBySize(sizes).filter((label) => !isOtherBucket(label));
  const kept = new Set(ranked.slice(0, folds ? MAX_LINES - 1 : MAX_LINES));
  const isKept = (row: number) => kept.has(colors[row] ?? '');
  const rows = data.rows.filter((_, row) => isKept(row));
  if (folds) {
    const points = new Map<string, { readonly x: Cell; readonly cells: Cell[] }>();
    for (const [row, x] of cellsOf(chart, enc.x).entries()) {
      if (isKept(row)) continue;
      const point = points.get(String(x)) ?? { x, cells: [] };
      point.cells.push(values[row] ?? null);
      points.set(String(x), point);
    }
    for (const { x, cells } of points.values()) {
      const bucket = new Map<string | undefined, Cell>([
        [value, sumOrNull(cells)],
        [enc.color, OTHER_BUCKET],
        [enc.x, x],
      ]);
      rows.push(rowOf(data.columns, bucket));
    }
  }
  data.rows = rows;
  return [`${sizes.size} lines, more than ${MAX_LINES}; the ${sizes.size - kept.size} smallest ${fate(folds)}`];
}

/** Keeps the largest of many lines. */
export function foldLines(chart: ShownChart, addsUp: AddsUp): string[] {
  if (!LINE_CHART_TYPES.has(chart.type)) return [];
  return isSplitByColor(chart) ? foldColors(chart, addsUp) : foldColumns(chart, addsUp);
}

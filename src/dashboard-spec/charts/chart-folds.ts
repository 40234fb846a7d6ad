/*
 * Cuts a chart down to as many bars, parts or lines as its limit allows. Categories or lines are
 * ranked by size; the smallest are summed into one bucket where a sum makes sense, and otherwise
 * left out and recorded in chart.drawn. Folding gives one place to the bucket, so it keeps one
 * fewer than hiding does. The chart is changed in place, and the returned text tells what became
 * of the rest.
 */
import type { ShownChart, ShownColumn } from '../shown/shown-spec.ts';
import type { Cell } from '../slices/slice-results.ts';
import {
  cellsOf,
  columnOf,
  haveOneUnit,
  keysBySize,
  seriesColumn,
  setY,
  sumOrNull,
  titleOfColumn,
  totalsByLabel,
  valueColumns,
  yList,
} from './chart-columns.ts';
import { isOtherBucket, OTHER_BUCKET } from './chart-labels.ts';
import { MAX_BAR_CATEGORIES, MAX_DONUT_PARTS, MAX_LINES } from './chart-limits.ts';
import { LINE_CHART_TYPES, ROUND_CHART_TYPES } from './chart-types.ts';
import { addsUp, sizesByCategory } from './joined-cells.ts';
import { codeAncestors } from './label-codes.ts';

const folded = (count: number) => `${count} smallest folded into «${OTHER_BUCKET}»`;

/** Leaves out what can't stand together in one mark, and tells why. */
function hidden(chart: ShownChart, missing: readonly string[], of: number, values: readonly string[]): string {
  // Of bars, these are counted; of lines, those without a say are missing, too.
  const before = LINE_CHART_TYPES.has(chart.type) ? (chart.drawn?.missing ?? []) : [];
  // If 3 of 10 lines are hidden after 2 were already missing, 7 are shown of 12, with 5 names in
  // missing.
  chart.drawn = { shown: of - missing.length, of: of + before.length, missing: [...before, ...missing] };
  const isCut = chart.counted?.cut && values.every((id) => addsUp(chart, id));
  return `${missing.length} smallest hidden (${isCut ? 'the slice is cut, so their sum is not known' : 'their values do not add up'})`;
}

/** One place is left for those that are folded, where a category that gathers others goes, too. */
const largest = (sizes: ReadonlyMap<string, number>, room: number, folds: boolean): ReadonlySet<string> =>
  new Set(
    folds
      ? keysBySize(sizes)
          .filter((label) => !isOtherBucket(label))
          .slice(0, room - 1)
      : keysBySize(sizes).slice(0, room),
  );

/**
 * Lines are ranked by distance from zero, so one that runs deep below it counts as large.
 */
const magnitude = (cell: Cell) => (typeof cell === 'number' ? Math.abs(cell) : null);

/** A row that holds only these cells, by column. */
const rowOf = (columns: readonly ShownColumn[], cells: ReadonlyMap<string | undefined, Cell>) =>
  columns.map(({ id }) => cells.get(id) ?? null);

/** Puts one row with their sum in place of the rows of some categories. */
function foldCategories(chart: ShownChart, sizes: ReadonlyMap<string, number>, rest: readonly string[]) {
  const { enc, data } = chart;
  const [value] = valueColumns(chart);
  // The sizes turn into the value of the bucket, so they must be sums with their signs, not
  // magnitudes.
  const sum = rest.reduce((total, label) => total + (sizes.get(label) ?? 0), 0);
  const cells = new Map<string | undefined, Cell>([
    [value, sum],
    [enc.x, OTHER_BUCKET],
  ]);
  // Drops before it adds: rest may hold a label equal to OTHER_BUCKET, and the new row would be
  // dropped with it.
  dropCategories(chart, rest);
  data.rows.push(rowOf(data.columns, cells));
}

function dropCategories({ enc, data }: ShownChart, rest: readonly string[]) {
  const place = data.columns.findIndex(({ id }) => id === enc.x);
  const dropped = new Set(rest);
  data.rows = data.rows.filter((row) => !dropped.has(String(row[place])));
}

/** Keeps the largest of many bars, and tells what became of the others. */
export function foldBarTail(chart: ShownChart): string {
  // Returns a clause that continues the caller's sentence, or no text if all bars fit. Of 40 plain
  // categories, folding keeps 24 and makes the bucket the 25th bar; hiding keeps 25 and leaves out
  // 15.
  const values = valueColumns(chart);
  const sizes = sizesByCategory(chart);
  if (sizes.size <= MAX_BAR_CATEGORIES) return '';
  const labels = [...sizes.keys()];
  // A code's value holds those of the codes below it.
  const isNested = labels.some((label) => codeAncestors(label).some((code) => sizes.has(code)));
  const isOneSeries = values.length === 1 && !seriesColumn(chart);
  // A bucket row has room for one value and no series, nested codes would be counted twice, and a
  // cut slice lacks some of the rest, so in these cases the tail is hidden instead.
  const folds = isOneSeries && !isNested && !chart.counted?.cut && values.every((id) => addsUp(chart, id));
  const kept = largest(sizes, MAX_BAR_CATEGORIES, folds);
  const rest = labels.filter((label) => !kept.has(label));
  if (folds) {
    foldCategories(chart, sizes, rest);
    return `, the ${folded(rest.length)}`;
  }
  dropCategories(chart, rest);
  return `, the ${hidden(chart, rest, labels.length, values)}`;
}

/** Keeps the largest parts of a whole that was counted in full. */
export function foldParts(chart: ShownChart): string[] {
  // The values have to add up before this runs, as the sum is written without asking addsUp.
  if (!ROUND_CHART_TYPES.has(chart.type) || !chart.counted) return [];
  const sizes = sizesByCategory(chart);
  const labels = [...sizes.keys()];
  const parts = labels.filter((label) => !isOtherBucket(label)).length;
  if (parts <= MAX_DONUT_PARTS) return [];
  // With nine parts and an old bucket, five parts are kept, the other four are summed together
  // with the old bucket, and the note counts only those four.
  const kept = largest(sizes, MAX_DONUT_PARTS, true);
  const rest = labels.filter((label) => !kept.has(label));
  foldCategories(chart, sizes, rest);
  return [`${parts} parts, more than ${MAX_DONUT_PARTS}; the ${folded(parts - kept.size)}`];
}

function freeColumnId(chart: ShownChart, base: string): string {
  // Tries other, other_2, other_3 and so on until no column has the id.
  let id = base;
  for (let count = 2; columnOf(chart, id); count += 1) id = `${base}_${count}`;
  return id;
}

function foldColumns(chart: ShownChart): string[] {
  const lines = yList(chart);
  if (lines.length <= MAX_LINES) return [];
  const sizes = new Map(lines.map((id) => [id, sumOrNull(cellsOf(chart, id).map(magnitude)) ?? 0]));
  const folds = lines.every((id) => addsUp(chart, id)) && haveOneUnit(chart, lines);
  // Nine lines that can be folded leave 6 and the bucket; otherwise 7 stay and 2 are hidden.
  const kept = new Set(keysBySize(sizes).slice(0, folds ? MAX_LINES - 1 : MAX_LINES));
  const rest = lines.filter((id) => !kept.has(id));
  // Filtered from the given list, not taken from the ranking, so the lines keep their order.
  const shown = lines.filter((id) => kept.has(id));
  if (folds) {
    const id = freeColumnId(chart, 'other');
    const cells = rest.map((line) => cellsOf(chart, line));
    // Folding requires that the lines agree in their semantic, so the first can lend its own to
    // the bucket.
    const semantic = columnOf(chart, lines[0])?.semantic ?? { t: 'number' };
    const { columns, rows } = chart.data;
    // Column and cells are both added at the end, because cells are found by the position of their
    // column. The folded columns stay in the data; only enc.y stops naming them.
    chart.data = {
      columns: [...columns, { id, title: OTHER_BUCKET, semantic }],
      rows: rows.map((own, row) => [...own, sumOrNull(cells.map((column) => column[row] ?? null))]),
    };
    shown.push(id);
  }
  const names = rest.map((id) => titleOfColumn(chart, id));
  const fate = folds ? folded(rest.length) : hidden(chart, names, lines.length, []);
  setY(chart, shown);
  return [`${lines.length} lines, more than ${MAX_LINES}; the ${fate}`];
}

function foldColors(chart: ShownChart): string[] {
  const { enc, data } = chart;
  const [value] = yList(chart);
  const colors = cellsOf(chart, enc.color).map(String);
  const values = cellsOf(chart, value);
  const sizes = totalsByLabel(colors, values.map(magnitude));
  if (value === undefined || sizes.size <= MAX_LINES) return [];
  const folds = addsUp(chart, value) && !chart.counted?.cut;
  const kept = largest(sizes, MAX_LINES, folds);
  const isKept = (row: number) => kept.has(colors[row] ?? '');
  const rows = data.rows.filter((_, row) => isKept(row));
  if (folds) {
    // Makes one bucket point for each x: folded lines with 3, null and 4 there give 7, and nothing
    // but nulls gives null, not zero.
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
  // Replaced last, since colors, values and the cells of enc.x are matched by their place in the
  // old rows.
  data.rows = rows;
  const rest = [...sizes.keys()].filter((label) => !kept.has(label));
  const fate = folds ? folded(rest.length) : hidden(chart, rest, sizes.size, [value]);
  return [`${sizes.size} lines, more than ${MAX_LINES}; the ${fate}`];
}

/** Keeps the largest of many lines. */
export function foldLines(chart: ShownChart): string[] {
  if (!LINE_CHART_TYPES.has(chart.type)) return [];
  return seriesColumn(chart) ? foldColors(chart) : foldColumns(chart);
}

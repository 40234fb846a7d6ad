/*
 * Finds the records behind chosen points of a chart and checks their numbers against those shown.
 * recordsBehind computes the slice, picks the rows that the points match, and goes back through
 * the grouping to the records of those groups. These are measured again as one group for the
 * comparison, and just then filtered and sorted. So `point` speaks of all chosen records, while
 * `rows` holds those that pass the filters.
 */
import type { ArtifactRecordsView } from '../../../src/contract/artifacts.ts';
import type { RecordFilter, RecordsArrangement } from '../../../src/dashboard-spec/records/record-requests.ts';
import { isSum, type Slice, sliceOutputIds } from '../../../src/dashboard-spec/slices/slice.ts';
import { computeSlice, groupRows, measureGroups } from './compute-slice.ts';
import { atOnce } from './in-steps.ts';
import { type Cell, cellReader, compareCells, type Row, type Table } from './table.ts';

export interface Records {
  readonly rows: Row[];
  /** How many records make up the chosen points, and their numbers beside those of the chart. */
  readonly point: ArtifactRecordsView['point'];
}

export function recordsBehind(
  slice: Slice,
  table: Table,
  { points, where, order }: Omit<RecordsArrangement, 'block'>,
): Records {
  const grouped = groupRows(slice, table);
  const groups = sliceOutputIds(slice).groups;
  // A point need not name every group; one it leaves out matches any value. With groups month and
  // region, a point with region alone picks that region in all months. No points at all choose
  // every row.
  const chosen = atOnce(computeSlice(slice, table)).rows.filter(
    (row) =>
      points.length === 0 ||
      points.some((point) => groups.every((id, place) => !Object.hasOwn(point, id) || point[id] === row[place])),
  );
  // A computed row holds its group cells first and its measures after them. The cells are compared
  // as JSON text because two arrays are never equal by identity.
  const keys = new Set(chosen.map((row) => JSON.stringify(row.slice(0, groups.length))));
  const isChosen = grouped.groups.map((cells) => keys.has(JSON.stringify(cells)));
  const behind = grouped.rows.filter((_, place) => isChosen[grouped.groupOf[place]!]);
  /** All chosen records as one group, the others as another. */
  const inTwo = { ...grouped, groupOf: grouped.groupOf.map((group) => (isChosen[group] ? 0 : 1)), groups: [[], []] };

  const measures = slice.measures.map((one, place) => {
    const shown = chosen.map((row) => row[groups.length + place] ?? null);
    // Several shown values may be added up only for a sum: averages of 10 and 20 do not give the
    // average of their records together, so the point stays null.
    const point = shown.length === 1 || isSum(one) ? sumIfNumbers(shown) : null;
    // Group 0 holds the chosen records; the result for the others is dropped.
    const records = sumIfNumbers(measureGroups(one, inTwo, table).slice(0, 1));
    // The tolerance is relative, as adding floating-point numbers in another order may shift the
    // last digits: at 1,000,000 a difference of up to 0.001 still matches.
    const matches = point === null || records === null ? null : Math.abs(point - records) <= 1e-9 * Math.abs(point);
    return { id: one.id, title: one.title || one.id, agg: one.agg, point, records, matches };
  });

  const filters = where.map((filter) => ({ filter, cellOf: cellReader(table, filter.column) }));
  const arranged = behind.filter((row) => filters.every(({ filter, cellOf }) => passes(filter, cellOf(row))));
  if (order) {
    const cellOf = cellReader(table, order.column);
    // Sorts in place, which is harmless because filter has just made a new array. Records with
    // equal cells keep their order.
    arranged.sort((one, other) => compareCells(cellOf(one), cellOf(other), order.direction));
  }
  return { rows: arranged, point: { records: behind.length, measures } };
}

/** Null unless each of them is a number. */
function sumIfNumbers(cells: readonly Cell[]): number | null {
  const numbers = cells.filter((cell) => typeof cell === 'number');
  // The check for an empty list also protects reduce, which throws on one when it has no initial
  // value.
  return numbers.length === cells.length && cells.length > 0 ? numbers.reduce((sum, number) => sum + number) : null;
}

function passes(filter: RecordFilter, cell: Cell): boolean {
  // An empty cell passes no filter, not even one without bounds. Otherwise Number(null) would
  // count as 0.
  if (cell === null) return false;
  switch (filter.kind) {
    case 'text':
      return String(cell).toLowerCase().includes(filter.query.toLowerCase());
    case 'category':
      return filter.values.includes(String(cell));
    case 'number':
      return Number(cell) >= (filter.min ?? -Infinity) && Number(cell) <= (filter.max ?? Infinity);
    case 'date': {
      const day = String(cell).slice(0, 10);
      // Days are compared as text, which follows time for dates written as year-month-day. A
      // missing bound is replaced by the day itself and so holds. The last day counts in full:
      // "2025-04-03T10:00" is cut to "2025-04-03" and passes a `to` of that day.
      return day >= (filter.from ?? day) && day <= (filter.to ?? day);
    }
  }
}

import type { ArtifactRecordsView } from '../../../src/contract/artifacts.ts';
import type { RecordFilter, RecordsArrangement } from '../../../src/dashboard-spec/record-requests.ts';
import { computeSlice, readSlice } from './compute-slice.ts';
import { groupId, type Slice } from './slice.ts';
import { type Cell, cellReader, compareCells, type Row, type Table } from './table.ts';

interface Records {
  readonly rows: Row[];
  /** How many records make up the chosen points, and their numbers beside those of the chart. */
  readonly point: ArtifactRecordsView['point'];
}

export function recordsBehind(slice: Slice, table: Table, { points, where, order }: RecordsArrangement): Records {
  const { rows, groupCell, measure } = readSlice(slice, table);
  const groups = slice.group_by.map(groupId);
  const chosen = computeSlice(slice, table).rows.filter(
    (row) =>
      points.length === 0 ||
      points.some((point) => groups.every((id, place) => !Object.hasOwn(point, id) || point[id] === row[place])),
  );
  const keys = new Set(chosen.map((row) => JSON.stringify(row.slice(0, groups.length))));
  const behind = rows.filter((row) => keys.has(JSON.stringify(slice.group_by.map((group) => groupCell(group, row)))));

  const measures = slice.measures.map((one, place) => {
    const shown = chosen.map((row) => row[groups.length + place] ?? null);
    const point = shown.length === 1 || ADDITIVE.has(one.agg) ? sumOrNull(shown) : null;
    const records = sumOrNull([measure(one, behind)]);
    const matches = point === null || records === null ? null : Math.abs(point - records) <= 1e-9 * Math.abs(point);
    return { id: one.id, title: one.title ?? one.id, agg: one.agg, point, records, matches };
  });

  const cellOf = cellReader(table);
  const arranged = behind.filter((row) => where.every((filter) => passes(filter, cellOf(row, filter.column))));
  if (order) {
    const sign = order.direction === 'asc' ? 1 : -1;
    arranged.sort((one, other) => sign * compareCells(cellOf(one, order.column), cellOf(other, order.column)));
  }
  return { rows: arranged, point: { records: behind.length, measures } };
}

/** Aggregates whose values of several points can be added up. */
const ADDITIVE: ReadonlySet<string> = new Set(['sum', 'count']);

function sumOrNull(cells: readonly Cell[]): number | null {
  const numbers = cells.filter((cell) => typeof cell === 'number');
  return numbers.length === cells.length && cells.length > 0 ? numbers.reduce((sum, number) => sum + number) : null;
}

function passes(filter: RecordFilter, cell: Cell): boolean {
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
      return day >= (filter.from ?? day) && day <= (filter.to ?? day);
    }
  }
}

import { AGGREGATES, groupId, PERIODS, type Slice, type SliceGroup, type SliceMeasure, TESTS } from './slice.ts';
import { type Cell, cellReader, compareCells, type Row, type Table } from './table.ts';

export interface SliceResult {
  readonly columns: readonly {
    readonly id: string;
    readonly title: string;
    readonly role: 'group' | 'measure';
    /** What the column's values mean. */
    readonly semantic: object;
  }[];
  readonly rows: readonly Row[];
  readonly truncated: boolean;
}

/** The rows that a slice is about, and how it reads them. */
export function readSlice(slice: Slice, table: Table) {
  const cellOf = cellReader(table);
  const rows = table.rows.filter((row) =>
    slice.filter.every(({ any }) =>
      any.some(({ column, op, value, values = value === undefined ? [] : [value] }) => {
        const cell = cellOf(row, column);
        return cell === null ? op === 'is_null' : TESTS[op](cell, values);
      }),
    ),
  );
  const aggregate = ({ agg, column }: SliceMeasure, group: readonly Row[]): Cell =>
    column === undefined
      ? group.length
      : AGGREGATES[agg](group.map((row) => cellOf(row, column)).filter((cell) => cell !== null));
  return {
    rows,
    groupCell({ column, grain }: SliceGroup, row: Row): Cell {
      const cell = cellOf(row, column);
      return grain && typeof cell === 'string' ? PERIODS[grain](cell.slice(0, 10)) : cell;
    },
    measure(measure: SliceMeasure, group: readonly Row[]): Cell {
      const value = aggregate(measure, group);
      return measure.share ? (100 * Number(value)) / Number(aggregate(measure, rows)) || 0 : value;
    },
  };
}

export function computeSlice(slice: Slice, table: Table): SliceResult {
  const { rows, groupCell, measure } = readSlice(slice, table);
  const groups = new Map<string, { readonly cells: Row; readonly rows: Row[] }>();
  // Without groups the measures are of all rows, even of none.
  if (slice.group_by.length === 0) groups.set('', { cells: [], rows: [...rows] });
  else {
    for (const row of rows) {
      const cells = slice.group_by.map((group) => groupCell(group, row));
      const key = JSON.stringify(cells);
      const group = groups.get(key) ?? { cells, rows: [] };
      group.rows.push(row);
      groups.set(key, group);
    }
  }

  const columns = outputColumns(slice, table);
  const order = [...slice.order, ...slice.group_by.map((group) => ({ by: groupId(group), dir: 'asc' }))].map(
    ({ by, dir }) => ({ place: columns.findIndex(({ id }) => id === by), sign: dir === 'asc' ? 1 : -1 }),
  );
  const computed = [...groups.values()]
    .map(({ cells, rows: members }): Row => [...cells, ...slice.measures.map((one) => measure(one, members))])
    .sort((one, other) => {
      for (const { place, sign } of order) {
        const difference = compareCells(one[place] ?? null, other[place] ?? null);
        if (difference !== 0) return difference * sign;
      }
      return 0;
    });
  const shown = computed.slice(0, slice.limit);
  return { columns, rows: shown, truncated: shown.length < computed.length };
}

function outputColumns({ group_by, measures }: Slice, { columns }: Table): SliceResult['columns'] {
  const groupMeaning = ({ column, grain }: SliceGroup) => {
    const type = columns.find(({ name }) => name === column)?.type;
    return type === 'date' || type === 'timestamp' ? { t: 'date', grain: grain ?? 'day' } : { t: 'category' };
  };
  const measureMeaning = ({ agg, share }: SliceMeasure) => {
    if (share) return { t: 'percent' };
    return { t: agg.startsWith('count') ? 'count' : 'number' };
  };
  return [
    ...group_by.map((group) => ({
      id: groupId(group),
      title: group.title ?? group.column,
      role: 'group' as const,
      semantic: group.semantic ?? groupMeaning(group),
    })),
    ...measures.map((measure) => ({
      id: measure.id,
      title: measure.title ?? measure.id,
      role: 'measure' as const,
      semantic: measure.semantic ?? measureMeaning(measure),
    })),
  ];
}

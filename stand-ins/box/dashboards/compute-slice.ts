/*
 * Turns a slice and its table into result rows. computeSlice is the entry: it works out the output
 * columns, filters and groups the rows with groupRows, then either hands the filtered rows to
 * correlate or aggregates measure by measure, sorts and cuts. groupRows and measureGroups meet in
 * GroupedRows, where a row has the same place in rows and in groupOf, and the number found there
 * is an index into groups. A result row holds the group cells first and the measure cells after
 * them, in the order of the columns, and sorting relies on that.
 */
import {
  groupsOf,
  isSum,
  type Slice,
  type SliceCondition,
  type SliceMeasure,
  sliceOutputIds,
} from '../../../src/dashboard-spec/slices/slice.ts';
import type { SliceResult } from '../../../src/dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../src/dashboard-spec/spec-fields.ts';
import { type DATE_GRAINS, MAX_SLICE_ROWS } from '../../../src/dashboard-spec/vocabulary.ts';
import { AGGREGATES } from './aggregates.ts';
import { correlate } from './correlations.ts';
import { type Cell, cellReader, compareCells, compareFilled, type FilledCell, type Row, type Table } from './table.ts';
import { DAY, typedCell } from './typed-cells.ts';

type Computed = Omit<SliceResult, 'dataset'>;

const dayOf = (moment: string) => moment.slice(0, 10);

/** The first day of the period that a day belongs to. */
const PERIODS: Readonly<Record<(typeof DATE_GRAINS)[number], (day: string) => string>> = {
  day: (day) => day,
  // Weeks start on Monday: (getUTCDay() + 6) % 7 is 0 for a Monday and 6 for a Sunday, so Sunday
  // 2025-04-06 becomes 2025-03-31. A text with only a day is read as UTC midnight, so the UTC
  // methods are needed to stay on that day.
  week(day) {
    const date = new Date(day);
    date.setUTCDate(date.getUTCDate() - ((date.getUTCDay() + 6) % 7));
    return date.toISOString().slice(0, 10);
  },
  month: (day) => `${day.slice(0, 7)}-01`,
  quarter(day) {
    // August gives floor((8 - 1) / 3) * 3 + 1 = 7, so its quarter starts on 07-01.
    const month = Math.floor((Number(day.slice(5, 7)) - 1) / 3) * 3 + 1;
    return `${day.slice(0, 4)}-${String(month).padStart(2, '0')}-01`;
  },
  year: (day) => `${day.slice(0, 4)}-01-01`,
};

/** Rows in groups: for each row the number of its group, and for each group the cells that its rows share. */
export interface GroupedRows {
  readonly rows: readonly Row[];
  readonly groupOf: Uint32Array;
  readonly groups: readonly Row[];
}

/** The rows that a slice is about; without groups they are one, even when there are none. */
export function groupRows(slice: Slice, table: Table): GroupedRows {
  // A row must pass each entry of the filter, and within an entry with any it is enough to pass
  // one condition.
  const filters = slice.filter.map((filter) =>
    ('any' in filter ? filter.any : [filter]).map((condition) => rowTest(condition, table)),
  );
  const rows = table.rows.filter((row) => filters.every((any) => any.some((test) => test(row))));
  const groupOf = new Uint32Array(rows.length);
  // The typed array starts with zeros, so each row begins in this one group without cells. With a
  // group column and no rows left by the filter, narrower stays empty and so do the groups.
  let groups: Row[] = [[]];
  for (const { column, grain } of groupsOf(slice)) {
    const cellOf = cellReader(table, column);
    const periodOf = remembered((cell: Cell) =>
      grain && typeof cell === 'string' ? PERIODS[grain](dayOf(cell)) : cell,
    );
    const narrower: Row[] = [];
    // One map for each group so far, so that the same cell under two parents gets two numbers.
    // Null is a key like others, so rows with an empty cell form a group of their own.
    const numbers = groups.map(() => new Map<Cell, number>());
    for (const [place, row] of rows.entries()) {
      const group = groupOf[place]!;
      const cell = periodOf(cellOf(row));
      const known = numbers[group]!.get(cell);
      // Until here the number points into the old groups, from here on into the narrower ones, so
      // group has to be read before. New groups are numbered as they first appear.
      groupOf[place] = known ?? narrower.length;
      if (known !== undefined) continue;
      numbers[group]!.set(cell, narrower.length);
      narrower.push([...groups[group]!, cell]);
    }
    groups = narrower;
  }
  return { rows, groupOf, groups };
}

function remembered<Key, Value>(find: (key: Key) => Value): (key: Key) => Value {
  const found = new Map<Key, Value>();
  return (key) => {
    // Asks whether the key is there, not whether its value is, so that a null found once is
    // remembered too.
    if (!found.has(key)) found.set(key, find(key));
    return found.get(key)!;
  };
}

/** An empty cell passes no comparison. */
function rowTest(condition: SliceCondition, table: Table): (row: Row) => boolean {
  const cellOf = cellReader(table, condition.column);
  // Has to be answered before the test below, which turns away null cells.
  if (condition.op === 'is_null') return (row) => cellOf(row) === null;
  const test = cellTest(condition, table);
  return (row) => {
    const cell = cellOf(row);
    // Rows with a null cell fail ne and not_in as well, not just the comparisons that look for a
    // value.
    return cell !== null && test(cell);
  };
}

function cellTest(condition: SliceCondition, { columns }: Table): (cell: FilledCell) => boolean {
  const type = columns.find(({ name }) => name === condition.column)?.type ?? 'string';
  // Values are brought to the type of the column, because cells are compared by identity in
  // places: the text "5" would not equal the number 5. A value that can't be typed is compared as
  // text.
  const typed = (value: string | number | boolean) => typedCell(type, value) ?? String(value);
  const upTo = (value: string | number | boolean) => {
    const end = typed(value);
    // A day that ends a period belongs to it whole.
    const isWholeDay = type === 'timestamp' && DAY.test(String(end));
    return (cell: FilledCell) => compareFilled(isWholeDay ? dayOf(String(cell)) : cell, end) <= 0;
  };
  switch (condition.op) {
    case 'is_null':
      // rowTest answers is_null itself and passes on filled cells only, for which false holds
      // anyway.
      return () => false;
    case 'not_null':
      return () => true;
    case 'contains': {
      const wanted = String(condition.value).toLowerCase();
      return (cell) => String(cell).toLowerCase().includes(wanted);
    }
    case 'in':
    case 'not_in': {
      const values = new Set(condition.values.map(typed));
      return (cell) => values.has(cell) === (condition.op === 'in');
    }
    case 'between': {
      const from = typed(condition.values[0]);
      const isWithin = upTo(condition.values[1]);
      return (cell) => compareFilled(cell, from) >= 0 && isWithin(cell);
    }
    case 'lte':
      return upTo(condition.value);
    case 'gt': {
      // The opposite of lte, so on a timestamp column gt with a whole day leaves out all of that
      // day, not just its midnight.
      const isBefore = upTo(condition.value);
      return (cell) => !isBefore(cell);
    }
    case 'eq':
    case 'ne':
    case 'lt':
    case 'gte': {
      const compares = COMPARISONS[condition.op];
      const value = typed(condition.value);
      return (cell) => compares(cell, value);
    }
  }
}

const COMPARISONS = {
  eq: (cell, value) => cell === value,
  ne: (cell, value) => cell !== value,
  lt: (cell, value) => compareFilled(cell, value) < 0,
  gte: (cell, value) => compareFilled(cell, value) >= 0,
} satisfies Record<string, (cell: FilledCell, value: FilledCell) => boolean>;

/** What a measure comes to in each group. */
export function measureGroups({ agg, column, share }: SliceMeasure, grouped: GroupedRows, table: Table): Cell[] {
  const { rows, groupOf, groups } = grouped;
  // Without a column each row gives a 1, so none is left out; with one, rows whose cell is null
  // don't reach the aggregate.
  const cellOf = column === undefined ? () => 1 : cellReader(table, column);
  const members: FilledCell[][] = groups.map(() => []);
  for (const [place, row] of rows.entries()) {
    const cell = cellOf(row);
    if (cell !== null) members[groupOf[place]!]!.push(cell);
  }
  const aggregate = AGGREGATES[agg];
  const values = members.map(aggregate);
  if (!share) return values;
  // Where groups add up, the total is the sum of their values; otherwise the aggregate runs once
  // more over the cells of all groups. This happens before computeSlice applies the limit, so
  // groups that are cut off still count in the total.
  const total = isSum({ agg }) ? AGGREGATES.sum(values.filter((value) => value !== null)) : aggregate(members.flat());
  // Sums of 30 and 90 have a total of 120 and become 25 and 75. A total of null or zero gives
  // null, as nothing can be divided by it.
  return values.map((value) => (value === null || !total ? null : (100 * Number(value)) / Number(total)));
}

/** Pauses where it may take long, for others to be answered. */
export function* computeSlice(slice: Slice, table: Table): Generator<undefined, Computed> {
  const columns = outputColumns(slice, table);
  const grouped = groupRows(slice, table);
  if (slice.correlation) {
    // Pairs keep the order that correlate gives them; the order, limit and measures of the slice
    // play no part.
    const rows = yield* correlate(table, grouped.rows, slice.correlation.columns);
    return { columns, rows, truncated: false };
  }
  const values: Cell[][] = [];
  for (const measure of slice.measures) {
    yield;
    values.push(measureGroups(measure, grouped, table));
  }
  // The group columns follow the order asked for as ascending tie-breakers, so that rows with
  // equal measures don't depend on the order of the table.
  const order = [...slice.order, ...sliceOutputIds(slice).groups.map((by) => ({ by, dir: 'asc' as const }))].map(
    ({ by, dir }) => ({ place: columns.findIndex(({ id }) => id === by), dir }),
  );
  const computed = grouped.groups
    .map((cells, group): Row => [...cells, ...values.map((column) => column[group]!)])
    .sort((one, other) => {
      for (const { place, dir } of order) {
        const difference = compareCells(one[place]!, other[place]!, dir);
        if (difference !== 0) return difference;
      }
      return 0;
    });
  const rows = computed.slice(0, slice.limit ?? MAX_SLICE_ROWS);
  return { columns, rows, truncated: rows.length < computed.length };
}

const CORRELATION_COLUMNS: Computed['columns'] = [
  { id: 'x', title: 'Колонка', role: 'group', semantic: { t: 'category' } },
  { id: 'y', title: 'Вторая колонка', role: 'group', semantic: { t: 'category' } },
  { id: 'rho', title: 'Корреляция', role: 'measure', semantic: { t: 'number', digits: 2 } },
  { id: 'n', title: 'Строк в паре', role: 'measure', semantic: { t: 'count' } },
];

function outputColumns(slice: Slice, { columns }: Table): Computed['columns'] {
  if (slice.correlation) return CORRELATION_COLUMNS;
  const typeOf = (column?: string) => columns.find(({ name }) => name === column)?.type;
  const cellMeaning = (column?: string, grain: (typeof DATE_GRAINS)[number] = 'day'): Semantic => {
    const type = typeOf(column);
    return type === 'date' || type === 'timestamp' ? { t: 'date', grain } : { t: 'category' };
  };
  // A share is a percent whatever is aggregated, and a count is a count whatever its column holds,
  // so the type of the column is asked last.
  const measureMeaning = ({ agg, column, share }: SliceMeasure): Semantic => {
    if (share) return { t: 'percent' };
    if (agg.startsWith('count')) return { t: 'count' };
    // The least and the greatest of texts or dates is one of them.
    return typeOf(column) === 'integer' || typeOf(column) === 'number' ? { t: 'number' } : cellMeaning(column);
  };
  // An empty title falls back like a missing one, and a meaning that the slice states itself goes
  // before the derived one.
  return [
    ...groupsOf(slice).map(({ column, grain, as = column, title, semantic }) => ({
      id: as,
      title: title || column,
      role: 'group' as const,
      semantic: semantic ?? cellMeaning(column, grain),
    })),
    ...slice.measures.map((measure) => ({
      id: measure.id,
      title: measure.title || measure.id,
      role: 'measure' as const,
      semantic: measure.semantic ?? measureMeaning(measure),
    })),
  ];
}

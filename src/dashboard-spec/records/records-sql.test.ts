/*
 * Runs the generated SQL in a DuckDB engine inside the test process, so most expectations speak of
 * rows and not of statement texts. One connection serves the whole run through `query`, and `port`
 * wraps it for code that takes a QueryPort. The helpers that build tables replace the same table
 * "t", so a test builds its data before reading it, and two such tests can't run at once.
 */
import { createDuckDB, NODE_RUNTIME, VoidLogger } from '@duckdb/duckdb-wasm/dist/duckdb-node-blocking';
import { beforeAll, expect, test } from 'vitest';
import type { SliceFilter } from '../slices/slice.ts';
import { isBlankAmount, parseAmount } from '../tables/amounts.ts';
import { amountProbeSql, amountValueSql, blankAmountSql, readAmountProfile } from './amounts-sql.ts';
import { engineRecordsSource } from './engine-records-source.ts';
import { probeAmountColumns } from './probe-amount-columns.ts';
import type { RecordFilter } from './record-requests.ts';
import {
  type QueriedColumn,
  type QueriedDataset,
  type QueryPort,
  type RecordsFilters,
  sqlIdentifier,
} from './records-sql.ts';
import { SliceFilterSql } from './slice-filter-sql.ts';

/**
 * Set in beforeAll, so it can be called from within tests and helpers but not while the cases are
 * being listed.
 */
let query: (sql: string, params?: readonly unknown[]) => unknown[][];
beforeAll(async () => {
  // Both names lead to the same build, so it is loaded whichever one the engine picks. The path is
  // relative to the directory the tests are started from.
  const bundle = { mainModule: 'node_modules/@duckdb/duckdb-wasm/dist/duckdb-eh.wasm', mainWorker: null };
  const engine = await createDuckDB({ mvp: bundle, eh: bundle }, new VoidLogger(), NODE_RUNTIME);
  await engine.instantiate();
  const connection = engine.connect();
  query = (sql, params = []) => {
    const statement = connection.prepare(sql);
    const rows = statement.query(...params).toArray();
    // Every call prepares a statement of its own, which would stay in the engine's memory if it
    // weren't closed; the rows are already in an array by then.
    statement.close();
    // A row yields pairs of column name and cell, and only the cells are kept, in the order of the
    // selection.
    return rows.map((row) => [...row].map(([, cell]) => cell));
  };
});

/** A table of the engine with one column of these texts. */
function tableOf(column: string, texts: readonly (string | null)[]) {
  query(`CREATE OR REPLACE TABLE "t" (${sqlIdentifier(column)} VARCHAR)`);
  // One `(?)` per text, so the list can't be empty. The order of the texts gives the rows their
  // keys: the first is 0.
  query(`INSERT INTO "t" VALUES ${texts.map(() => '(?)').join(', ')}`, texts);
  return { table: 't', columns: [{ name: column, type: 'string' as const }] };
}

test('the engine reads amounts as they are read in memory', () => {
  const texts = [
    ...['1,2 млн ₽', '1,2 млн. руб.', '1,5 ТРЛН', '10 тыс.', '3 млрд', '100 р.', '5 руб.', '15 %', '−3,5%', '+7', '0'],
    ...[
      '1\u00a0234\u202f567',
      '1 234 567 ₽',
      ' 12.5\t',
      '1,234,567',
      '₽100',
      '100 USD',
      '5 руб. 50 коп.',
      '1e5',
      '12%.',
    ],
    ...[
      '',
      ' — ',
      '–',
      '-',
      'Н/Д',
      'нд',
      'N/A',
      'нет данных',
      'много',
      "д'Артаньян",
      '1\\2',
      '.5',
      '5.',
      '٣',
      '\u200a7\ufeff',
    ],
  ];
  tableOf('c', texts);
  // The expected values come from the in-memory reader, so a change to one reader alone fails
  // here. Without an ORDER BY, the comparison counts on rows coming back in the order they were
  // inserted.
  expect(query(`SELECT "c", ${amountValueSql('"c"')}, ${blankAmountSql('"c"')} FROM "t"`)).toEqual(
    texts.map((text) => [text, parseAmount(text)?.value ?? null, isBlankAmount(text)]),
  );
});

// Of several unreadable texts the smallest is reported: "мало" sorts before "около 5". Bare
// numbers such as "12" and "7,5" leave `marked` false, so such a column isn't treated as amounts.
test.each([
  [['1,5 млн ₽', '200 тыс. ₽', '—', null], { bad: null, money: true, percent: false, marked: true }],
  [['15 %', '−3,5%'], { bad: null, money: false, percent: true, marked: true }],
  [['5 тыс.', 'около 5', 'мало'], { bad: 'мало', money: false, percent: false, marked: true }],
  [['12', '7,5', ''], { bad: null, money: false, percent: false, marked: false }],
  [[null, null], { bad: null, money: false, percent: false, marked: false }],
])('a column tells whether it holds amounts: %j', (texts, profile) => {
  tableOf('c', texts);
  const [cells = []] = query(`SELECT ${amountProbeSql('"c"').join(', ')} FROM "t"`);
  expect(readAmountProfile(cells)).toEqual(profile);
});

/**
 * Turning flags into text makes the profile reader prove that "false" doesn't count as true,
 * though it is a non-empty string.
 */
const port: QueryPort<undefined> = {
  // As the page's engine hands its cells over.
  query: async (sql, params) =>
    query(sql, params).map((row) => row.map((cell) => (typeof cell === 'boolean' ? String(cell) : cell))),
};
const ALL: RecordsFilters = new Map();

test('amounts are sorted by value, with the blank ones last', async () => {
  const texts = ['—', '1,5 млн ₽', null, '200 тыс. ₽', '', '200000 ₽'];
  // The engine has a column `rowid` of its own.
  const { page, position } = engineRecordsSource(port, tableOf('rowid', texts));
  const by = (direction: 'asc' | 'desc') => ({ sort: { column: 'rowid', direction }, filters: ALL });
  const sorted = async (direction: 'asc' | 'desc') =>
    (await page({ ...by(direction), offset: 0, limit: 50 })).rows.map(({ cells }) => cells[0]);
  // "200000 ₽" and "200 тыс. ₽" are both worth 200000, so their texts decide: a digit sorts after
  // a space, which puts "200000 ₽" first here and second when ascending. The blank texts have no
  // value and follow, then NULL.
  expect(await sorted('desc')).toEqual(['1,5 млн ₽', '200000 ₽', '200 тыс. ₽', '—', '', null]);
  expect(await sorted('asc')).toEqual(['200 тыс. ₽', '200000 ₽', '1,5 млн ₽', '', '—', null]);
  // Row 1 is the 1.5 million, third when ascending, hence place 2. The keys end at 5, so 6 has no
  // place.
  expect([await position(1, by('asc')), await position(6, by('asc'))]).toEqual([2, null]);
});

test('a page holds the visible cells of its rows, in the order of the table or of a sort', async () => {
  // Odd keys hold 1 and even keys 0, 1500 of each. The quote in one name tests the quoting, and
  // 3000 rows exceed the longest page.
  query(`CREATE OR REPLACE TABLE "t" AS SELECT CAST(i % 2 AS DOUBLE) AS "a""b", 'x' AS "_src" FROM range(3000) r(i)`);
  const columns = ['a"b', '_src'].map((name): QueriedColumn => ({ name, type: 'number' }));
  const { page } = engineRecordsSource(port, { table: 't', columns });
  const cellsOf = async (offset: number, limit: number, column?: string) => {
    const sort = column === undefined ? null : { column, direction: 'desc' as const };
    const { rows, total } = await page({ sort, filters: ALL, offset, limit });
    expect(total).toBe(3000);
    return rows.map(({ key, cells }) => [key, ...cells]);
  };
  expect(await cellsOf(1, 2)).toEqual([
    [1, 1],
    [2, 0],
  ]);
  // The offset is raised to 0 and the length cut to 1000, while the total still counts the whole
  // table.
  expect(await cellsOf(-5, 5000)).toHaveLength(1000);
  // The ones fill places 0 to 1499 in table order, so the last of them is row 2999; the zeros
  // start again at row 0.
  expect(await cellsOf(1499, 2, 'a"b')).toEqual([
    [2999, 1],
    [0, 0],
  ]);
  await expect(cellsOf(0, 1, '_src')).rejects.toThrow('Column "_src" is not in the dataset');
});

const SALES: readonly QueriedColumn[] = [
  { name: 'город', type: 'string' },
  { name: 'a"b', type: 'integer' },
  { name: 'день', type: 'date' },
  { name: 'когда', type: 'timestamp' },
  { name: 'да', type: 'boolean' },
  { name: '_src', type: 'string' },
];
/** Four rows: the last one is empty. */
function salesTable(): QueriedDataset {
  // The second and third timestamps lie one second apart on either side of midnight, to show where
  // a last day ends. `5e0` makes the numbers DOUBLE.
  query(`CREATE OR REPLACE TABLE "t" AS SELECT * FROM (VALUES
    ('Тула', 5e0, DATE '2024-01-01', TIMESTAMP '2024-01-01 00:00:00', true, 's'),
    ('Нижняя Тура', 10e0, DATE '2024-01-31', TIMESTAMP '2024-01-31 23:59:59', false, 's'),
    ('Уфа', 15e0, DATE '2024-02-01', TIMESTAMP '2024-02-01 00:00:00', true, 's'),
    (NULL, NULL, NULL, NULL, NULL, NULL)) v(${SALES.map(({ name }) => sqlIdentifier(name)).join(', ')})`);
  return { table: 't', columns: SALES };
}

// Numbers are the keys of the rows that stay; a text is the error expected instead. A blank query
// or an empty list of values sets no condition, and the value '' picks the row with NULL. An end
// date of 2024-01-31 still takes in 23:59:59 of that day.
test.each<[chosen: readonly number[] | string, filters: readonly RecordFilter[]]>([
  [[0, 1], [{ kind: 'text', column: 'город', query: ' ту ' }]],
  [[0, 1, 2, 3], [{ kind: 'text', column: 'город', query: '  ' }]],
  [[2], [{ kind: 'text', column: 'a"b', query: '15' }]],
  [[2, 3], [{ kind: 'category', column: 'город', values: ['Уфа', ''] }]],
  [[0, 1, 2, 3], [{ kind: 'category', column: 'город', values: [] }]],
  [[1, 2], [{ kind: 'number', column: 'a"b', min: 10, max: null }]],
  [[1], [{ kind: 'number', column: 'a"b', min: 5.5, max: 10 }]],
  [[0, 1], [{ kind: 'date', column: 'когда', from: '2024-01-01', to: '2024-01-31' }]],
  [[1, 2], [{ kind: 'date', column: 'день', from: '2024-01-02', to: null }]],
  [
    [1],
    [
      { kind: 'text', column: 'город', query: 'ту' },
      { kind: 'number', column: 'a"b', min: 6, max: null },
    ],
  ],
  ['Column "город" is not numeric', [{ kind: 'number', column: 'город', min: 1, max: null }]],
  ['Column "a"b" is not a date', [{ kind: 'date', column: 'a"b', from: null, to: null }]],
  ['"2024-1-05" is not a YYYY-MM-DD day', [{ kind: 'date', column: 'день', from: null, to: '2024-1-05' }]],
  ['Column "_src" is not in the dataset', [{ kind: 'text', column: '_src', query: 's' }]],
])('filters choose rows %j: %j', async (chosen, list) => {
  const { page, position } = engineRecordsSource(port, salesTable());
  // The map holds one filter per column, so the filters of a case must name different columns.
  const arranged = { sort: null, filters: new Map(list.map(({ column, ...filter }) => [column, filter])) };
  const asked = page({ ...arranged, offset: 0, limit: 50 });
  if (typeof chosen === 'string') return expect(asked).rejects.toThrow(chosen);
  const { rows, total } = await asked;
  expect([rows.map(({ key }) => key), total]).toEqual([chosen, chosen.length]);
  // Without a sort the chosen rows keep table order, so the place of row 2 is its index among
  // them: 0 in [2, 3], and null in [0, 1].
  expect(await position(2, arranged)).toBe(chosen.includes(2) ? chosen.indexOf(2) : null);
});

test('the values of a column are listed as people order them', async () => {
  tableOf('c', ['Цех 10', 'Цех 2', null, 'ёлка', 'Цех 2', 'жук']);
  const { categories } = engineRecordsSource(port, { table: 't', columns: [{ name: 'c', type: 'string' }] });
  // NULL turns into an empty text and the repeated value appears once. The engine's own order
  // would put "Цех 10" before "Цех 2" and "ё" after "ж"; the collator corrects both.
  expect(await categories('c')).toEqual(['', 'ёлка', 'жук', 'Цех 2', 'Цех 10']);
  await expect(categories('d')).rejects.toThrow('Column "d" is not in the dataset');
});

// Rows are named here by their number in `a"b`, not by key. The empty row is chosen by none of
// these filters, not even `ne` or `not_in`. A bare day against a timestamp means the whole day:
// `lte` 2024-01-31 includes 23:59:59, but with T00:00 it doesn't.
test.each<[chosen: readonly number[], filter: SliceFilter]>([
  [[5], { op: 'eq', column: 'город', value: 'Тула' }],
  [[10, 15], { op: 'ne', column: 'a"b', value: 5 }],
  [[5, 15], { op: 'eq', column: 'да', value: true }],
  [[10, 15], { op: 'gte', column: 'день', value: '2024-01-31' }],
  [[5], { op: 'lt', column: 'когда', value: '2024-01-31T23:59:58.5' }],
  [[5, 10], { op: 'lte', column: 'когда', value: '2024-01-31' }],
  [[5], { op: 'lte', column: 'когда', value: '2024-01-31T00:00' }],
  [[15], { op: 'gt', column: 'когда', value: '2024-01-31' }],
  [[10], { op: 'between', column: 'когда', values: ['2024-01-31', '2024-01-31'] }],
  [[5, 10], { op: 'contains', column: 'город', value: 'ТУ' }],
  [[5, 15], { op: 'in', column: 'город', values: ['Тула', 'Уфа'] }],
  [[10], { op: 'not_in', column: 'город', values: ['Тула', 'Уфа'] }],
  [[5, 10], { op: 'between', column: 'a"b', values: [5, 10] }],
  [[5, 10, 15], { op: 'not_null', column: 'когда' }],
  [
    [5, 15],
    {
      any: [
        { op: 'lte', column: 'a"b', value: 5 },
        { op: 'gt', column: 'a"b', value: 10 },
      ],
    },
  ],
])('a slice’s filter holds for the rows of %j: %j', (chosen, filter) => {
  const { columns } = salesTable();
  const compiler = new SliceFilterSql(columns);
  // Sorting by the number lets the result be compared with an ascending list.
  const sql = `SELECT "a""b" FROM "t" WHERE ${compiler.compile(filter, 'filter[0]')} ORDER BY 1`;
  expect(query(sql, compiler.params).flat()).toEqual(chosen);
  expect(compiler.errors).toEqual([]);
});

test.each<[error: string, filter: SliceFilter]>([
  ['f: column "_src" is not in the dataset; available: город, a"b, день, когда, да', { op: 'is_null', column: '_src' }],
  ['f: "31.01.2024" is not a date; use YYYY-MM-DD', { op: 'eq', column: 'день', value: '31.01.2024' }],
  ['f: "2024-02-30" is not a date; use YYYY-MM-DD', { op: 'eq', column: 'день', value: '2024-02-30' }],
  [
    'f: "2024-01-31 24:00" is not a timestamp; use YYYY-MM-DD or YYYY-MM-DDTHH:MM:SS',
    { op: 'eq', column: 'когда', value: '2024-01-31 24:00' },
  ],
  ['f: "5" must be a number for a integer column', { op: 'eq', column: 'a"b', value: '5' }],
  ['f: "да" must be true or false', { op: 'eq', column: 'да', value: 'да' }],
  ['f.any[0]: 5 must be a string for a string column', { any: [{ op: 'eq', column: 'город', value: 5 }] }],
  ['f: "contains" works only on string columns, "a"b" is integer', { op: 'contains', column: 'a"b', value: 5 }],
])('a filter that doesn’t fit says: %s', (error, filter) => {
  const compiler = new SliceFilterSql(SALES);
  // Errors are gathered in the compiler and not thrown, so no table is needed. The second argument
  // opens each message and grows with nesting, as in `f.any[0]`.
  compiler.compile(filter, 'f');
  expect(compiler.errors).toEqual([error]);
});

test('only the rows of a filter tell whether a column holds amounts', async () => {
  const dataset = tableOf('c', ['5 ₽', 'нет цены']);
  const profile = async (value: string | number) => {
    const filter: SliceFilter[] = [{ op: 'eq', column: 'c', value }];
    // A repeated name and an unknown one are passed along to show that neither disturbs the
    // profile of `c`.
    return (await probeAmountColumns(port, dataset, ['c', 'c', 'other'], { filter }))?.get('c');
  };
  expect(await profile('5 ₽')).toEqual({ bad: null, money: true, percent: false, marked: true });
  expect(await profile('нет цены')).toMatchObject({ bad: 'нет цены' });
  // A number doesn't fit a text column, so the whole answer is null and there is no map to look
  // in.
  expect(await profile(5)).toBeUndefined();
});

test('a column that can’t hold amounts isn’t asked for', async () => {
  // Any query fails the test, so the empty map must come from the column list alone. `toString`
  // checks that a name every object inherits isn't mistaken for a column.
  const silent = { query: () => expect.fail() };
  const columns: QueriedColumn[] = [
    { name: '_hidden', type: 'string' },
    { name: 'n', type: 'integer' },
  ];
  expect(await probeAmountColumns(silent, { table: 't', columns }, ['_hidden', 'n', 'toString'])).toEqual(new Map());
});

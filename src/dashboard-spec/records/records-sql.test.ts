import { createDuckDB, NODE_RUNTIME, VoidLogger } from '@duckdb/duckdb-wasm/dist/duckdb-node-blocking';
import { beforeAll, expect, test } from 'vitest';
import { isBlankAmount, parseAmount } from '../tables/amounts.ts';
import { amountProbeSql, amountValueSql, blankAmountSql, readAmountProfile } from './amounts-sql.ts';
import { arrangeSql, findAmountColumns, positionSql, recordsPageSql, sqlIdentifier } from './records-sql.ts';

let query: (sql: string, params?: readonly unknown[]) => unknown[][];
beforeAll(async () => {
  const bundle = { mainModule: 'node_modules/@duckdb/duckdb-wasm/dist/duckdb-eh.wasm', mainWorker: null };
  const engine = await createDuckDB({ mvp: bundle, eh: bundle }, new VoidLogger(), NODE_RUNTIME);
  await engine.instantiate();
  const connection = engine.connect();
  query = (sql, params = []) => {
    const statement = connection.prepare(sql);
    const rows = statement.query(...params).toArray();
    statement.close();
    return rows.map((row) => [...row].map(([, cell]) => cell));
  };
});

/** A table of the engine with one column of these texts. */
function tableOf(column: string, texts: readonly (string | null)[]) {
  query(`CREATE OR REPLACE TABLE "t" (${sqlIdentifier(column)} VARCHAR)`);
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
  expect(query(`SELECT "c", ${amountValueSql('"c"')}, ${blankAmountSql('"c"')} FROM "t"`)).toEqual(
    texts.map((text) => [text, parseAmount(text)?.value ?? null, isBlankAmount(text)]),
  );
});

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

test('amounts are sorted by value, with the blank ones last', async () => {
  const texts = ['—', '1,5 млн ₽', null, '200 тыс. ₽', '', '200000 ₽'];
  // The engine has a column `rowid` of its own.
  const dataset = tableOf('rowid', texts);
  const port = { query: async (sql: string, params: readonly unknown[]) => query(sql, params) };
  const amounts = await findAmountColumns(port, dataset, ['rowid', 'rowid', 'other']);
  expect([...amounts]).toEqual(['rowid']);

  const sorted = (direction: 'asc' | 'desc') => {
    query(arrangeSql(dataset, { column: 'rowid', direction }, amounts));
    return query(recordsPageSql(dataset, { offset: 0, limit: 50 }, true)).map(([, text]) => text);
  };
  expect(sorted('desc')).toEqual(['1,5 млн ₽', '200000 ₽', '200 тыс. ₽', '—', '', null]);
  expect(sorted('asc')).toEqual(['200 тыс. ₽', '200000 ₽', '1,5 млн ₽', '', '—', null]);
  expect(query(positionSql(dataset), [1])).toEqual([[2]]);
  expect(query(positionSql(dataset), [6])).toEqual([]);
});

test('a page holds the visible cells of its rows, in the order of the table or of a sort', () => {
  query(`CREATE OR REPLACE TABLE "t" AS SELECT i % 2 AS "a""b", 'x' AS "_src" FROM range(3000) r(i)`);
  const dataset = { table: 't', columns: ['a"b', '_src'].map((name) => ({ name, type: 'number' as const })) };
  const page = (offset: number, limit: number, isArranged: boolean) =>
    query(recordsPageSql(dataset, { offset, limit }, isArranged)).map((row) => row.map(Number));
  expect(page(1, 2, false)).toEqual([
    [1, 1],
    [2, 0],
  ]);
  expect(page(-5, 5000, false)).toHaveLength(1000);

  query(arrangeSql(dataset, { column: 'a"b', direction: 'desc' }, new Set()));
  expect(page(1499, 2, true)).toEqual([
    [2999, 1],
    [0, 0],
  ]);
  expect(() => arrangeSql(dataset, { column: '_src', direction: 'asc' }, new Set())).toThrow('is not in the dataset');
});

test('a column that can’t hold amounts isn’t asked for', async () => {
  const port = { query: () => expect.fail() };
  const columns = [
    { name: '_hidden', type: 'string' as const },
    { name: 'n', type: 'integer' as const },
  ];
  const found = await findAmountColumns(port, { table: 't', columns }, ['_hidden', 'n', 'toString']);
  expect(found.size).toBe(0);
});

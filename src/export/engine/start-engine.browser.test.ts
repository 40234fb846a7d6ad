/*
 * Runs the real engine in a browser, from writing a Parquet file to reading its rows back through
 * the table source. The tests cover the cells of each column type, statements that reach outside,
 * and a worker that breaks at its start. Each test starts an engine of its own.
 */
import worker from '@duckdb/duckdb-wasm/dist/duckdb-browser-eh.worker.js?raw';
import wasmAddress from '@duckdb/duckdb-wasm/dist/duckdb-eh.wasm?url';
import type { SchemaElement } from 'hyparquet';
import { parquetWriteBuffer } from 'hyparquet-writer';
import { expect, test } from 'vitest';
import type { DatasetColumnType } from '../../dashboard-spec/vocabulary.ts';
import { tableSource } from '../open-embedded-data.ts';
import type { ParquetTable } from './parquet-table.ts';
import { startEngine } from './start-engine.ts';

/**
 * The module is fetched anew for each engine, because startEngine transfers the buffer to the
 * worker and leaves it unusable here.
 */
const startWith = async (...tables: ParquetTable[]) =>
  startEngine({ worker, wasm: await (await fetch(wasmAddress)).arrayBuffer() }, tables);

/**
 * A moment before 1970 shows which way days are rounded: it is -50,394,300 ms, or about -0.58 of a
 * day, and must become day -1. Cutting off the fraction would give 1970-01-01.
 */
const moment = new Date('1969-12-31T10:00:05.700Z');

interface Column {
  readonly name: string;
  readonly type: DatasetColumnType;
  /** In the file. */
  readonly stored: Pick<SchemaElement, 'type' | 'converted_type'>;
  /**
   * The value given to the Parquet writer.
   */
  readonly cell: unknown;
  /**
   * What the page must get for it: numbers stay numbers, and the other types arrive as text.
   */
  readonly read: unknown;
}

test('a Parquet file becomes a table whose cells read as they were, whatever its columns are called', async () => {
  const columns: Column[] = [
    { name: 'Name', type: 'integer', stored: { type: 'INT64' }, cell: 7n, read: 7 },
    { name: 'name', type: 'number', stored: { type: 'DOUBLE' }, cell: 0.5, read: 0.5 },
    { name: 'rowid', type: 'boolean', stored: { type: 'BOOLEAN' }, cell: true, read: 'true' },
    {
      ...{ name: '__orvanta_row', type: 'date', stored: { type: 'INT64', converted_type: 'TIMESTAMP_MILLIS' } },
      ...{ cell: moment, read: '1969-12-31' },
    },
    {
      ...{ name: 'column_0', type: 'timestamp', stored: { type: 'INT64', converted_type: 'TIMESTAMP_MICROS' } },
      ...{ cell: moment, read: '1969-12-31 10:00:05' },
    },
    {
      ...{ name: 'a"b', type: 'string', stored: { type: 'BYTE_ARRAY', converted_type: 'UTF8' } },
      ...{ cell: 'Цех «Б» 🪑', read: 'Цех «Б» 🪑' },
    },
    {
      ...{ name: 'time', type: 'string', stored: { type: 'INT64', converted_type: 'TIME_MICROS' } },
      ...{ cell: 36_000_000_000n, read: '10:00:00' },
    },
    {
      ...{ name: 'record', type: 'string', stored: { type: 'BYTE_ARRAY', converted_type: 'JSON' } },
      ...{ cell: { a: [1] }, read: '{"a":[1]}' },
    },
  ];
  // Optional, as the second row of each column is null.
  const elements = columns.map(({ name, stored }) => ({ ...stored, name, repetition_type: 'OPTIONAL' as const }));
  // Three rows in groups of two make two groups: the first creates the table, and the second is
  // appended to it with the one row left.
  const parquet = parquetWriteBuffer({
    schema: [{ name: 'root', num_children: columns.length }, ...elements],
    columnData: columns.map(({ name, cell }) => ({ name, data: [cell, null, cell] })),
    rowGroupSize: 2,
  });
  const table = { table: 't', columns, parquet };
  // A file without rows must still give a table: the count below reads 0 from it.
  const empty = {
    table: 'empty',
    columns: [{ name: 'a', type: 'string' as const }],
    parquet: parquetWriteBuffer({ columnData: [{ name: 'a', type: 'STRING', data: [] }] }),
  };
  const port = await startWith(table, empty);

  const read = columns.map((column) => column.read);
  const { page, columns: shown } = tableSource(port, table);
  // The second column, "name", differs from the first only by case. Its id is the engine's own
  // name for it, so the sort can't hit the wrong one.
  const sort = { column: shown[1]!.id, direction: 'desc' } as const;
  const { rows } = await page({ offset: 0, limit: 50, sort });
  expect(shown.map(({ title }) => title)).toEqual(columns.map(({ name }) => name));
  // The two filled rows tie at 0.5 and read alike, so their order doesn't matter. The row of nulls
  // comes last even in descending order.
  expect(rows.map(({ cells }) => cells)).toEqual([read, read, columns.map(() => null)]);
  // A big integer, a decimal and a bound parameter all have to arrive as ordinary numbers.
  expect(await port.query('SELECT count(*), -12.50::DECIMAL(9,2), ?::INTEGER FROM empty', [3])).toEqual([
    [0, -12.5, 3],
  ]);
  // Aborted before the call, so the query rejects with this very reason and prepares nothing.
  const withdrawn = AbortSignal.abort(new Error('withdrawn'));
  await expect(port.query('SELECT 1', [], withdrawn)).rejects.toThrow('withdrawn');
});

test('the engine reaches neither files nor a network, whatever it is asked', async () => {
  const port = await startWith();
  // Files, addresses, another database, an extension; the last statement tries to lift the
  // lockdown itself.
  for (const sql of [
    `SELECT * FROM read_csv('/etc/passwd')`,
    `SELECT * FROM read_text('${location.href}')`,
    `SELECT * FROM read_parquet('https://example.org/a.parquet')`,
    `ATTACH 'other.db'`,
    `COPY (SELECT 1) TO 'out.csv'`,
    'LOAD httpfs',
    'SET enable_external_access = true',
  ]) {
    // The statement doubles as the message, so a failed check names the one that got through.
    await expect(port.query(sql, []), sql).rejects.toThrow();
  }
});

test('an engine that can’t start says so', async () => {
  // The script throws as soon as the worker runs it, and the error event rejects the start instead
  // of leaving it to wait.
  const files = { worker: 'throw new Error("too old")', wasm: new ArrayBuffer(0) };
  await expect(startEngine(files, [])).rejects.toThrow('too old');
});

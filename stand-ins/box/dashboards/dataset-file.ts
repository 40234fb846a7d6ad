/*
 * Turns a table into Parquet bytes. Rows are pivoted into one array per column, and each cell is
 * converted to suit the Parquet type that STORED_AS gives its column.
 */
import { parquetWriteBuffer } from 'hyparquet-writer';
import type { ArtifactRecordColumn } from '../../../src/contract/artifacts.ts';
import type { Cell, Table } from './table.ts';

const STORED_AS = {
  string: 'STRING',
  integer: 'DOUBLE',
  number: 'DOUBLE',
  boolean: 'BOOLEAN',
  date: 'TIMESTAMP',
  timestamp: 'TIMESTAMP',
} as const satisfies Record<ArtifactRecordColumn['type'], string>;

/** The whole table as a Parquet file. */
export function datasetFile({ columns, rows }: Table): Uint8Array {
  // A row shorter than the columns is filled up with nulls.
  const columnData = columns.map(({ name, type }, place) => ({
    name,
    type: STORED_AS[type],
    data: rows.map((row) => storedValue(row[place] ?? null, type)),
  }));
  return new Uint8Array(parquetWriteBuffer({ columnData }));
}

function storedValue(cell: Cell, type: ArtifactRecordColumn['type']) {
  // Null goes first: otherwise an empty boolean would turn into false and an empty date into 1
  // January 1970.
  if (cell === null) return null;
  if (type === 'boolean') return cell === 'true';
  return STORED_AS[type] === 'TIMESTAMP' ? new Date(cell) : cell;
}

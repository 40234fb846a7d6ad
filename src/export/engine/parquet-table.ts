import type { AsyncDuckDBConnection } from '@duckdb/duckdb-wasm';
import { type Data, Field, makeData, RecordBatch, Schema, Struct, Table, tableToIPC } from 'apache-arrow';
import { type FileMetaData, parquetMetadata, parquetRead, parquetSchema } from 'hyparquet';
import { compressors } from 'hyparquet-compressors';
import type { DatasetColumnType } from '../../dashboard-spec/vocabulary.ts';
import { takeBreath } from '../take-breath.ts';
import { arrowColumn } from './arrow-column.ts';
import { parquetCellReader } from './parquet-cells.ts';

export interface ParquetTable {
  readonly table: string;
  readonly columns: readonly { readonly name: string; readonly type: DatasetColumnType }[];
  readonly parquet: ArrayBuffer;
}

/** What the engine calls a column: it doesn't tell "Name" from "name", and has names of its own. */
export const engineColumnName = (place: number) => `column_${place}`;

/** Makes a table of the engine out of a Parquet file, piece by piece: a large one would hold the page for long. */
export async function loadParquetTable(
  connection: Pick<AsyncDuckDBConnection, 'insertArrowFromIPCStream'>,
  { table, columns, parquet }: ParquetTable,
): Promise<void> {
  const metadata = parquetMetadata(parquet);
  const stored = new Map(parquetSchema(metadata).children.map(({ element }) => [element.name, element]));
  const groups = metadata.row_groups.map((group) => Number(group.num_rows));
  let rowStart = 0;
  // A table without rows is made all the same.
  for (const [place, length] of (groups.length > 0 ? groups : [0]).entries()) {
    const children: Data[] = [];
    for (const { name, type } of columns) {
      const cells = length > 0 ? await readCells(parquet, metadata, name, rowStart, length) : [];
      children.push(arrowColumn(cells.map(parquetCellReader(type, stored.get(name))), type));
      await takeBreath();
    }
    const schema = new Schema(children.map(({ type }, place) => new Field(engineColumnName(place), type, true)));
    const rows = new RecordBatch(schema, makeData({ type: new Struct(schema.fields), length, nullCount: 0, children }));
    const stream = tableToIPC(new Table(schema, [rows]), 'stream');
    await connection.insertArrowFromIPCStream(stream, { name: table, create: place === 0 });
    rowStart += length;
  }
}

/** One column of one group of rows. */
async function readCells(
  file: ArrayBuffer,
  metadata: FileMetaData,
  column: string,
  rowStart: number,
  length: number,
): Promise<unknown[]> {
  const cells: unknown[] = new Array(length).fill(null);
  await parquetRead({
    file,
    metadata,
    compressors,
    columns: [column],
    rowStart,
    rowEnd: rowStart + length,
    onChunk: (chunk) => {
      for (let index = 0; index < chunk.columnData.length; index += 1) {
        cells[chunk.rowStart - rowStart + index] = chunk.columnData[index];
      }
    },
  });
  return cells;
}

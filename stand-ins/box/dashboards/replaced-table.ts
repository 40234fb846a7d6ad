import { readCsv } from '../documents/read-csv.ts';
import { readText } from '../documents/read-text.ts';
import { setTotalsApart } from '../documents/total-rows.ts';
import { columnsOf, typedRows } from './inline-tables.ts';
import type { Dataset } from './stored-datasets.ts';
import { cellReader, type Row, type Table } from './table.ts';
import { typedCell } from './typed-cells.ts';

export interface ReplacedFile {
  readonly id: string;
  readonly name: string;
  readonly bytes: Uint8Array;
}

/** The next version of a dataset, whose file has become another; null when that is no table. */
export function withFileReplaced(dataset: Dataset, file: ReplacedFile): Dataset | null {
  const table = readTable(file.bytes, dataset);
  if (!table) return null;
  const next = { ...dataset, version: dataset.version + 1 };
  const { parts, columns, rows } = dataset;
  if (!parts) return { ...next, ...table };
  // A table of several files keeps its columns: the other files have them still.
  const cells = columns.map(({ name }) => cellReader(table, name));
  let end = 0;
  const kept = parts.flatMap((part): Row[] => {
    end += part.rows;
    if (part.fileId !== file.id) return rows.slice(end - part.rows, end);
    return table.rows.map((row) => cells.map((cellOf) => cellOf(row)));
  });
  const counted = parts.map((part) => (part.fileId === file.id ? { ...part, rows: table.rows.length } : part));
  return { ...next, rows: kept, parts: counted };
}

const PLAIN_NUMBER = /^-?(?:0|[1-9]\d{0,14})(?:\.\d+)?$/;

/** A column keeps its type while its new cells are of it. */
function readTable(bytes: Uint8Array, before: Table): Table | null {
  const found = readCsv(readText(bytes) ?? '');
  if (!found) return null;
  const table = setTotalsApart(found);
  const rows = table.rows.map((row) => row.map((cell) => (PLAIN_NUMBER.test(cell) ? Number(cell) : cell)));
  const named = table.columns.map((name, place) => {
    const type = before.columns.find((column) => column.name === name)?.type;
    const fits = type && table.rows.every((row) => row[place] === '' || typedCell(type, row[place]!) !== null);
    return fits ? { name, type } : { name };
  });
  const columns = columnsOf({ columns: named, rows });
  return { columns, rows: typedRows({ rows }, columns) };
}

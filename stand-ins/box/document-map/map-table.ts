import { type Block, rowLine } from '../documents/document-blocks.ts';

/** A table whose rows are numbered from the one after its header. */
export interface MapTable {
  readonly kind: 'table';
  readonly caption: string | null;
  readonly columns: readonly string[];
  readonly rows: readonly (readonly string[])[];
}

/** A longer cell is no column's name: people lay out whole pages as tables. */
const COLUMN_NAME_LENGTH = 200;
/** Of a row that only gives an idea of the table. */
const GLIMPSE_LENGTH = 4000;

export function readTable({ caption, rows }: Extract<Block, { kind: 'table' }>): MapTable {
  const [first = [], ...others] = rows;
  if (first.every((name) => name.length <= COLUMN_NAME_LENGTH)) {
    return { kind: 'table', caption, columns: first, rows: others };
  }
  return { kind: 'table', caption, columns: first.map((_, column) => `${column + 1}`), rows };
}

/** What stands above the rows, however few of them are shown. */
export const headerLines = ({ columns }: MapTable) => `${rowGlimpse(columns)}\n${rowGlimpse(columns.map(() => '---'))}`;

/** A row whose end may be missing. */
export function rowGlimpse(cells: readonly string[]): string {
  const line = rowLine(cells);
  return line.length > GLIMPSE_LENGTH ? `${line.slice(0, GLIMPSE_LENGTH)}… |` : line;
}

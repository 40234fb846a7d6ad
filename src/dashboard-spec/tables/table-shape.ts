import type { ShownColumn, ShownTable } from '../shown/shown-spec.ts';

/** The position of each column. */
export function columnIndex(columns: readonly ShownColumn[], prefix: string, errors: string[]): Map<string, number> {
  const index = new Map<string, number>();
  for (const [position, { id }] of columns.entries()) {
    if (index.has(id)) errors.push(`${prefix}columns[${position}]: duplicate column id "${id}"`);
    else index.set(id, position);
  }
  return index;
}

/** Tells of the first row only: usually all are wrong in the same way. */
export function checkRowWidths(rows: readonly (readonly unknown[])[], width: number, prefix: string, errors: string[]) {
  const position = rows.findIndex((row) => row.length !== width);
  const row = rows[position];
  if (row) errors.push(`${prefix}rows[${position}] has ${row.length} cells, expected ${width} (one per column)`);
}

/** What the author of a table has to change. */
export function checkTable({
  columns,
  rows,
  total,
  highlight,
}: Pick<ShownTable, 'columns' | 'rows' | 'total' | 'highlight'>): string[] {
  const errors: string[] = [];
  const index = columnIndex(columns, '', errors);
  checkRowWidths(rows, columns.length, '', errors);
  if (total && total.length !== columns.length) {
    errors.push(`total has ${total.length} cells, expected ${columns.length} (one per column)`);
  }
  if (highlight && !index.has(highlight.column)) {
    errors.push(`highlight.column refers to missing column "${highlight.column}"`);
  }
  return errors;
}

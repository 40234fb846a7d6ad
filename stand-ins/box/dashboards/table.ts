import type { ArtifactRecordColumn, RecordCell } from '../../../src/contract/artifacts.ts';

export type Cell = RecordCell;
export type FilledCell = NonNullable<Cell>;
export type Row = Cell[];

export interface Table {
  readonly columns: ArtifactRecordColumn[];
  readonly rows: Row[];
}

/** Reads a column's cell of a row; that of an unknown column is empty. */
export function cellReader({ columns }: Table, column: string): (row: Row) => Cell {
  const place = columns.findIndex(({ name }) => name === column);
  return (row) => row[place] ?? null;
}

const { compare } = new Intl.Collator('ru');

export function compareFilled(one: FilledCell, other: FilledCell): number {
  return typeof one === 'number' && typeof other === 'number' ? one - other : compare(String(one), String(other));
}

/** For sorting: empty cells come last in either direction. */
export function compareCells(one: Cell, other: Cell, direction: 'asc' | 'desc'): number {
  if (one === other) return 0;
  if (one === null || other === null) return one === null ? 1 : -1;
  return direction === 'asc' ? compareFilled(one, other) : compareFilled(other, one);
}

import type { ArtifactRecordColumn, RecordCell } from '../../../src/contract/artifacts.ts';

export type Cell = RecordCell;
export type FilledCell = NonNullable<Cell>;
export type Row = Cell[];

export interface Table {
  readonly columns: ArtifactRecordColumn[];
  readonly rows: Row[];
}

/** Reads a column's cell of a row; that of an unknown column is empty. */
export function cellReader({ columns }: Table): (row: Row, column: string) => Cell {
  const places = new Map(columns.map(({ name }, place) => [name, place]));
  return (row, column) => row[places.get(column) ?? -1] ?? null;
}

/** Empty cells come first. */
export function compareCells(one: Cell, other: Cell): number {
  if (one === other) return 0;
  if (one === null || other === null) return one === null ? -1 : 1;
  if (typeof one === 'number' && typeof other === 'number') return one - other;
  return String(one).localeCompare(String(other), 'ru');
}

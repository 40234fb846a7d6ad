/*
 * Checks that the different misfits of one table are reported together, in a fixed order.
 */
import { expect, test } from 'vitest';
import { checkTable } from './table-shape.ts';

test('a table names what doesn’t fit its columns', () => {
  const columns = ['a', 'b', 'a'].map((id) => ({ id, title: id, semantic: { t: 'count' } as const }));
  const highlight = { column: 'c', values: ['1'] };
  // The empty third row is wrong as well, but goes untold because rows are reported by their first
  // misfit.
  expect(checkTable({ columns, rows: [[1, 2, 3], [1], []], total: [1, 2, 3, 4], highlight })).toEqual([
    'columns[2]: duplicate column id "a"',
    'rows[1] has 1 cells, expected 3 (one per column)',
    'total has 4 cells, expected 3 (one per column)',
    'highlight.column refers to missing column "c"',
  ]);
  expect(checkTable({ columns: columns.slice(0, 2), rows: [[1, null]] })).toEqual([]);
});

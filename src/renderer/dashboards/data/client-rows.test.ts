/*
 * Checks the in-memory row source through its public `page` and `position` calls: how cells of
 * different kinds are ordered, what happens without a usable sort, and whether a long table obeys
 * the same rules.
 */
import { expect, test } from 'vitest';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { clientRows } from './client-rows.ts';

const TEXT: Semantic = { t: 'text' };
const sourceOf = (semantic: Semantic, cells: readonly Cell[]) =>
  clientRows(
    [{ id: 'a', title: 'А', semantic }],
    cells.map((cell) => [cell]),
  );

// The two number lists are the expected row keys from first to last, ascending and descending.
// Cells without a value end both lists, so descending is not simply ascending reversed.
test.each<[string, Semantic, readonly Cell[], asc: readonly number[], desc: readonly number[]]>([
  ['amounts by their value', TEXT, ['3,5 млн', '—', '1 200 ₽', '950 ₽'], [3, 2, 0, 1], [0, 2, 3, 1]],
  ['what is no number last', { t: 'count' }, ['12', 'много', 7, null], [2, 0, 1, 3], [0, 2, 1, 3]],
  [
    'dates by time',
    { t: 'date', grain: 'day' },
    ['05.03.2024', '2023-12-31', 'итого', '2024-Q1'],
    [1, 3, 0, 2],
    [0, 3, 1, 2],
  ],
  ['numbers in texts by their size', TEXT, ['Цех 10', 'цех 9', null, 'Ёлка'], [3, 1, 0, 2], [0, 1, 3, 2]],
  ['equal values in their order', { t: 'number' }, [1, 2, 1, 2], [0, 2, 1, 3], [1, 3, 0, 2]],
])('a table sorts %s', async (_, semantic, cells, asc, desc) => {
  const source = sourceOf(semantic, cells);
  for (const [direction, keys] of [['asc', asc] as const, ['desc', desc] as const]) {
    const sort = { column: 'a', direction };
    const { rows, total } = await source.page({ offset: 1, limit: 2, sort });
    // A page from offset 1 with two rows must hold the middle keys, which proves that sorting
    // comes before slicing.
    expect(rows).toEqual(keys.slice(1, 3).map((key) => ({ key, cells: [cells[key]] })));
    expect(total).toBe(cells.length);
    expect(await source.position(keys[3]!, { sort })).toBe(3);
  }
});

test('without a column to sort by, rows keep their order', async () => {
  const source = sourceOf(TEXT, ['b', 'a']);
  // A column that does not exist is treated like no sort at all, not as an error.
  for (const sort of [null, { column: 'gone', direction: 'asc' as const }]) {
    const { rows } = await source.page({ offset: 0, limit: 50, sort });
    expect(rows.map(({ key }) => key)).toEqual([0, 1]);
  }
  // Two rows have keys 0 and 1, so key 2 has no position.
  expect(await source.position(2, { sort: null })).toBeNull();
});

test('a long table is sorted as a short one', async () => {
  // The values repeat after 10 007 rows, so keys 0 and 10 007 are equal. That makes the comparison
  // cover the order of ties too.
  const cells = Array.from({ length: 20_000 }, (_, index) => (index * 7919) % 10_007);
  const { rows } = await sourceOf({ t: 'number' }, cells).page({
    offset: 0,
    limit: cells.length,
    sort: { column: 'a', direction: 'desc' },
  });
  const expected = [...cells.keys()].sort((one, other) => cells[other]! - cells[one]!);
  expect(rows.map(({ key }) => key)).toEqual(expected);
});

/*
 * Checks what slices compute from small tables: aggregates, filters, groups, order, shares and
 * correlations. Each slice goes through the schema before it is computed, so the cases are written
 * as a specification would be. Most of them share one table whose empty cells are there on
 * purpose.
 */
import { expect, test } from 'vitest';
import { sliceSchema } from '../../../src/dashboard-spec/slices/slice.ts';
import { computeSlice } from './compute-slice.ts';
import { atOnce } from './in-steps.ts';
import type { Table } from './table.ts';

/**
 * The filled sums are 0.1, 0.2, 4 and 10. The city, the sum and the payment are each empty in a
 * different row.
 */
const TABLE: Table = {
  columns: [
    { name: 'day', type: 'date' },
    { name: 'city', type: 'string' },
    { name: 'sum', type: 'number' },
    { name: 'paid', type: 'boolean' },
  ],
  rows: [
    ['2025-01-05', 'Омск', 0.1, 'true'],
    ['2025-01-06', 'Ейск', 0.2, 'false'],
    ['2025-01-12', 'Омск', 4, null],
    ['2025-03-31', null, 10, 'true'],
    ['2025-04-01', 'Ейск', null, 'true'],
  ],
};

const computed = (slice: object, table = TABLE) =>
  atOnce(computeSlice(sliceSchema.parse({ dataset: 't', ...slice }), table));
const measure = (agg: string, more: object = { column: 'sum' }) => ({ id: 'm', agg, ...more });

// Four of five cells count, so the average is 14.3 / 4. The median lies halfway between 0.2 and 4,
// at 2.1. For p25 the place is 0.75, which gives 0.1 + 0.1 * 0.75 = 0.175.
test.each([
  ['sum', 14.3],
  ['count', 4],
  ['avg', 3.575],
  ['min', 0.1],
  ['max', 10],
  ['median', 2.1],
  ['p25', 0.175],
  ['p75', 5.5],
])('%s leaves out what is empty', (agg, value) => {
  expect(computed({ measures: [measure(agg)] }).rows[0]![0]).toBeCloseTo(value, 12);
});

// With no rows left a sum is null but a count is 0. Weeks start on Monday, so Sunday 5 January
// falls in the week of 30 December. The share is of the whole 14.3, although the limit leaves one
// group. An empty city doesn't pass not_in, and '0,1' is read as 0.1.
test.each<[slice: object, ...rows: unknown[][]]>([
  [{ measures: [measure('sum')], filter: [{ column: 'sum', op: 'gt', value: 99 }] }, [null]],
  [{ measures: [measure('count', {})], filter: [{ column: 'sum', op: 'gt', value: 99 }] }, [0]],
  [{ measures: [measure('count_distinct', { column: 'city' })] }, [2]],
  [{ measures: [measure('max', { column: 'day' })] }, ['2025-04-01']],
  [{ group_by: [{ column: 'day', grain: 'quarter' }] }, ['2025-01-01'], ['2025-04-01']],
  [
    { group_by: [{ column: 'day', grain: 'week', as: 'week' }], measures: [measure('count', {})] },
    ['2024-12-30', 1],
    ['2025-01-06', 2],
    ['2025-03-31', 2],
  ],
  // What is empty comes last in either direction.
  [{ group_by: ['city'], order: [{ by: 'city', dir: 'desc' }] }, ['Омск'], ['Ейск'], [null]],
  [
    { group_by: ['city'], measures: [measure('sum', { column: 'sum', share: true })], limit: 1 },
    ['Ейск', (100 * 0.2) / 14.3],
  ],
  [{ group_by: ['day'], filter: [{ column: 'paid', op: 'eq', value: false }] }, ['2025-01-06']],
  [{ group_by: ['day'], filter: [{ column: 'city', op: 'not_in', values: ['Омск'] }] }, ['2025-01-06'], ['2025-04-01']],
  [{ group_by: ['sum'], filter: [{ column: 'day', op: 'between', values: ['2025-01-06', '2025-01-12'] }] }, [0.2], [4]],
  [
    {
      group_by: ['day'],
      filter: [
        {
          any: [
            { column: 'city', op: 'is_null' },
            { column: 'sum', op: 'lte', value: '0,1' },
          ],
        },
      ],
    },
    ['2025-01-05'],
    ['2025-03-31'],
  ],
])('a slice is filtered, grouped, measured and ordered: %j', (slice, ...rows) => {
  expect(computed(slice).rows).toEqual(rows);
});

// A bare day as the upper bound takes in 10:15 on that day, while a bound with the time 10:00
// leaves it out. After gt the whole day is skipped, so only 1 February remains.
test.each<[chosen: readonly number[], filter: object]>([
  [[1, 2], { op: 'lte', value: '2025-01-31' }],
  [[1], { op: 'lte', value: '2025-01-31T10:00' }],
  [[3], { op: 'gt', value: '2025-01-31' }],
  [[2], { op: 'between', values: ['2025-01-31', '2025-01-31'] }],
])('a day that ends a period belongs to it whole: %j, %j', (chosen, filter) => {
  const columns: Table['columns'] = [
    { name: 'at', type: 'timestamp' },
    { name: 'n', type: 'integer' },
  ];
  const rows = [
    ['2025-01-30T23:59', 1],
    ['2025-01-31T10:15', 2],
    ['2025-02-01', 3],
  ];
  // Grouping by n shows by number which rows the filter let through.
  const slice = { group_by: ['n'], filter: [{ column: 'at', ...filter }] };
  expect(computed(slice, { columns, rows }).rows.flat()).toEqual(chosen);
});

test('every pair of columns has its correlation, if enough rows are filled in both', () => {
  // b falls whenever a rises, but not in a straight line; c repeats 0 to 3 three times; d is
  // filled in only nine rows.
  const rows = Array.from({ length: 12 }, (_, n) => [n, -(n ** 3), n % 4, n < 9 ? n : null]);
  const columns = ['a', 'b', 'c', 'd'].map((name) => ({ name, type: 'number' as const }));
  const result = computed({ correlation: { columns: ['a', 'b', 'c', 'd'] } }, { columns, rows });
  // Four columns give 4 * 4 rows, as each pair stands in both directions and each column also
  // meets itself.
  expect(result.rows).toHaveLength(16);
  // Leaves out the two column names, so the coefficient and the number of rows filled in both
  // remain.
  const found = (x: string, y: string) => result.rows.find(([one, other]) => one === x && other === y)!.slice(2);
  // Exactly -1 for a and b, because ranks are compared and not the values themselves.
  expect([found('a', 'a'), found('a', 'b'), found('b', 'a')]).toEqual([
    [1, 12],
    [-1, 12],
    [-1, 12],
  ]);
  // Equal values share their rank.
  expect(found('a', 'c')[0]).toBeCloseTo(0.3239, 4);
  // Nine shared rows are too few for a coefficient, but their number is still given.
  expect(found('a', 'd')).toEqual([null, 9]);
});

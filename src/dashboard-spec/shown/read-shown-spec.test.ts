/*
 * Checks that specs of both versions are read into a drawable record, and that a refused input
 * gives a bare `{ ok: false }` without details.
 */
import { expect, test } from 'vitest';
import { readShownSpec } from './read-shown-spec.ts';

const SPEC = {
  version: 2,
  title: 'Продажи',
  datasets: [{ id: 'ds', version: 1 }],
  slices: { total: { dataset: 'ds', measures: [{ id: 'sum', agg: 'sum', column: 'Сумма' }] } },
  blocks: [{ id: 'total', kind: 'number', title: 'Всего', value: 'total' }],
};
/**
 * The column's title equals its id, as for a measure without a title. Its single 5 must reach the
 * number block through the id v1.
 */
const total = {
  dataset: { id: 'ds', version: 1 },
  columns: [{ id: 'sum', title: 'sum', role: 'measure', semantic: { t: 'number' } }],
  rows: [[5]],
  truncated: false,
};
const sliceResults = { slices: { total } };

test('a dashboard of either version is read for drawing', () => {
  expect(readShownSpec({ ...SPEC, sliceResults })).toMatchObject({
    ok: true,
    spec: { values: { v1: { value: 5 } }, blocks: [{ value: 'v1' }] },
  });
  const first = { title: 'Старый', blocks: [{ id: 'n', kind: 'note', text: 'Без чисел' }] };
  expect(readShownSpec(first)).toMatchObject({ ok: true, spec: first });
});

// In the second case a row is a bare 5 instead of an array; in the third the results are there,
// but the slice is gone from the spec.
test.each<[what: string, input: unknown]>([
  ['whose numbers aren’t computed', SPEC],
  ['with results of another form', { ...SPEC, sliceResults: { slices: { total: { ...total, rows: [5] } } } }],
  ['that refers to nothing', { ...SPEC, slices: {}, sliceResults }],
  ['that is none', null],
])('a dashboard %s isn’t shown', (_, input) => {
  expect(readShownSpec(input)).toEqual({ ok: false });
});

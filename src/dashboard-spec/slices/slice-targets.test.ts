/*
 * Checks both lookups of a reference: from a name to the slice behind it, and from a reference to
 * a cell of the computed results. The first runs on one parsed spec in which names collide or lead
 * nowhere, the second on small results with gaps. Names such as toString and constructor make sure
 * that properties inherited by every object aren't taken for entries.
 */
import { expect, test } from 'vitest';
import { artifactSpecV2Schema } from '../version-2/spec-v2.ts';
import { parseSliceRef } from './slice-references.ts';
import type { SliceResult } from './slice-results.ts';
import { resolveSliceRef, sliceTarget } from './slice-targets.ts';

const slice = { dataset: 'ds', measures: [{ id: 'total', agg: 'sum', column: 'Сумма' }] };
/**
 * The block both shares its name with a slice but draws from sales, so it shows which of the two
 * wins. The slice costs uses a dataset that isn't listed, so its caption has no source.
 */
const SPEC = artifactSpecV2Schema.parse({
  version: 2,
  title: 'Д',
  datasets: [{ id: 'ds', version: 1, title: 'Продажи' }],
  slices: { sales: slice, costs: { ...slice, dataset: 'other' }, both: slice },
  blocks: [
    { id: 'both', kind: 'number', title: 'Итог', value: 'sales.total[0]' },
    { id: 'chart', kind: 'chart', chart: { type: 'bar', title: 'График', slice: 'costs', enc: {} } },
    { id: 'raw', kind: 'number', title: 'Итог', value: '5' },
    { id: 'head', kind: 'section', title: 'Раздел' },
  ],
});

// raw holds the value «5», which is no reference, so it counts as not drawn from a slice, just
// like the section.
test.each([
  ['both', { ok: true, slice: 'sales', title: 'Итог' }],
  ['chart', { ok: true, slice: 'costs', title: 'График' }],
  ['sales', { ok: true, slice: 'sales', title: 'Сумма «Сумма» — набор «Продажи»' }],
  ['costs', { ok: true, slice: 'costs', title: 'Сумма «Сумма»' }],
  ['head', { ok: false, message: 'block "head" is not drawn from a slice' }],
  ['raw', { ok: false, message: 'block "raw" is not drawn from a slice' }],
  ['toString', { ok: false, message: '"toString" is neither a block nor a slice of this version' }],
])('behind the name %s stands its block, else its slice', (name, target) => {
  expect(sliceTarget(SPEC, name)).toEqual(target);
});

const count = { t: 'count' } as const;
/**
 * The second row is one cell short on purpose: its measure has to read as null and not as a
 * failure.
 */
const MONTHS: SliceResult = {
  dataset: { id: 'ds', version: 1 },
  columns: [
    { id: 'month', title: 'Месяц', role: 'group', semantic: { t: 'text' } },
    { id: 'n', title: 'Число', role: 'measure', semantic: count },
  ],
  rows: [['янв', 1], ['фев'], ['мар', 3]],
  truncated: false,
};
/**
 * With every column a measure, a reference without a column is ambiguous.
 */
const twoMeasures = { ...MONTHS, columns: MONTHS.columns.map((column) => ({ ...column, role: 'measure' as const })) };

test.each<[ref: string, value: unknown]>([
  ['s.n[0]', 1],
  ['s[-1]', 3],
  ['s.n[1]', null],
  ['s.month[-3]', 'янв'],
  ['one', 1],
  ['s.n[-4]', '"s.n[-4]": slice "s" has no row -4'],
  ['s[3]', '"s[3]": slice "s" has no row 3'],
  ['s.x[0]', '"s.x[0]": no such column in slice "s"'],
  ['two[0]', '"two[0]": no such column in slice "two"'],
  ['constructor', 'slice "constructor" has no result'],
  [
    's.n',
    '"s.n": slice "s" returned 3 rows, a single value needs exactly one; add a row index like {{s.n[0]}} or narrow the slice',
  ],
])('%s is read from what the server computed', (ref, value) => {
  // one has a single row, so «one» needs no index, while «s.n» fails on three rows.
  const slices = { s: MONTHS, one: { ...MONTHS, rows: [['янв', 1]] }, two: twoMeasures };
  const read = resolveSliceRef(parseSliceRef(ref)!, slices);
  // Errors are strings here, so one table covers both values and refusals.
  expect(read.ok ? read.value : read.error).toBe(value);
});

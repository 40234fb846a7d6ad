/*
 * Checks the form of dashboards, slices and inline tables by parsing small inputs with their
 * schemas, without the references between the parts. Most tests lay a change over one valid
 * dashboard and compare the path and the words of the fault. The rest look at what parsing gives
 * back: defaults, trimmed texts, output names and titles.
 */
import { expect, test } from 'vitest';
import type { ZodType } from 'zod';
import { CHART_TYPES } from '../charts/chart-types.ts';
import { shownSpecSchema } from '../shown/shown-spec.ts';
import { sliceOutputIds, sliceSchema } from '../slices/slice.ts';
import { inlineDatasetSchema } from './inline-dataset.ts';
import { artifactSpecV2Schema, datasetTitle, isArtifactSpecV2 } from './spec-v2.ts';

const slice = { dataset: 'ds', measures: [{ id: 'total', agg: 'sum', column: 'Сумма' }] };
/**
 * The blanks around the title and the block id, and the status that the form doesn't know, are
 * there for the first test to see trimmed and dropped.
 */
const SPEC = {
  version: 2,
  title: ' Продажи ',
  datasets: [{ id: 'ds', version: 1 }],
  slices: { total: slice },
  blocks: [{ id: ' sum ', kind: 'number', title: 'Всего', value: 'total', status: 'holds' }],
};

/** Where a dashboard breaks the form, and what its author reads. */
const faults = (input: unknown, schema: ZodType = artifactSpecV2Schema) =>
  schema.safeParse(input).error?.issues.map(({ path, message }) => `${path.join('.')}: ${message}`);

test('a dashboard is read trimmed, with its defaults and without what the record doesn’t know', () => {
  // The spread keeps the untouched fields, and those below it replace what parsing changes:
  // filter, group_by, order and rows are filled in as empty lists.
  expect(artifactSpecV2Schema.parse(SPEC)).toEqual({
    ...SPEC,
    title: 'Продажи',
    slices: { total: { ...slice, filter: [], group_by: [], order: [] } },
    blocks: [{ id: 'sum', kind: 'number', title: 'Всего', value: 'total' }],
    rows: [],
  });
  // The version must be the number 2: the text '2' isn't accepted, nor is a list that holds a
  // dashboard, nor null.
  expect([SPEC, { ...SPEC, version: '2' }, [SPEC], null].map(isArtifactSpecV2)).toEqual([true, false, false, false]);
});

/**
 * What is given is spread last, so it can replace the valid type or the empty enc.
 */
const chart = (more: object) => ({
  blocks: [{ id: 'c', kind: 'chart', chart: { type: 'bar', title: 'Г', slice: 'total', enc: {}, ...more } }],
});
const source = (more: object) => ({ sources: [{ id: 's', kind: 'web', title: 'И', ...more }] });
const semantic = (value: object) => ({
  slices: { total: { ...slice, measures: [{ id: 'a', agg: 'sum', semantic: value }] } },
});
/**
 * Built from the catalog itself, so a new chart type doesn't break the expected messages.
 */
const supported = `supported chart types: ${CHART_TYPES.join(', ')}`;

// Each case breaks one rule, often just past its edge: 51 slices where 50 are allowed, or
// "constructor", which fits the pattern for ids but is reserved. The chart type "toString" shows
// that a name every object inherits isn't taken for a catalog entry.
test.each([
  [
    { slices: Object.fromEntries(Array.from({ length: 51 }, (_, index) => [`s${index}`, slice])) },
    'slices: at most 50 slices',
  ],
  [
    { slices: { '1a': slice } },
    'slices.1a: ids must match [A-Za-z_][A-Za-z0-9_]* so that {{slice.column}} can refer to them',
  ],
  [{ slices: { constructor: slice } }, 'slices.constructor: "constructor" is reserved; pick another id'],
  [{ slices: { a: { dataset: 'ds' } } }, 'slices.a: a slice needs at least one group_by column or one measure'],
  [
    { slices: { a: { dataset: 'ds', correlation: { columns: ['x', 'y'] }, limit: 5 } } },
    'slices.a: a correlation slice has no order or limit: it outputs every pair of its columns',
  ],
  [
    chart({ type: 'doughnut' }),
    `blocks.0.chart.type: "doughnut" is not supported at this stage; use "donut" instead (${supported})`,
  ],
  [chart({ type: 'toString' }), `blocks.0.chart.type: "toString" is not in the catalog; ${supported}`],
  [chart({ type: 5 }), `blocks.0.chart.type: chart type is 5; ${supported}`],
  [chart({ labels: 'some' }), 'blocks.0.chart.labels: "some" is not allowed; use one of: key, all, none'],
  [
    { rows: [{ blocks: [{ id: 'sum' }] }] },
    'rows.0.blocks.0.width: missing is not allowed; use one of the strings "1/3", "1/2", "2/3", "1"; a block left out of rows takes the full width',
  ],
  [
    source({ links: [{ url: 'ftp://a' }] }),
    'sources.0.links.0.url: a link is the address of a web page: http:// or https://',
  ],
  [
    semantic({ t: 'sum' }),
    'slices.total.measures.0.semantic.t: semantic type "sum" is not allowed; use one of: count, money, percent, pp, number, date, category, region, text',
  ],
  [
    semantic({ t: 'money', currency: '₽' }),
    'slices.total.measures.0.semantic.currency: currency must be an ISO 4217 code such as "RUB", "USD", "EUR" or "GBP"; leave it out when the currency is unknown, the number is then shown without a sign',
  ],
])('its author is told what to write instead: %j', (change, fault) => {
  // Exactly one fault is expected, so a second message about the same mistake would fail the test.
  expect(faults({ ...SPEC, ...change })).toEqual([fault]);
});

test('what a slice gives is named by its groups and measures', () => {
  const read = (more: object) => sliceOutputIds(sliceSchema.parse({ dataset: 'ds', ...more }));
  // The three ways to write a group: a plain name, a column renamed by as, and a column without
  // as. The output takes as when it is given and the column's name otherwise, hence "month" for
  // the second.
  const groups = ['Регион', { column: 'Дата', grain: 'month', as: 'month' }, { column: 'Город' }];
  expect(read({ group_by: groups, measures: [{ id: 'n', agg: 'count' }] })).toEqual({
    groups: ['Регион', 'month', 'Город'],
    measures: ['n'],
  });
  // A correlation slice outputs these four names whatever its columns are called, which is why a
  // correlogram has fixed names in its enc.
  expect(read({ correlation: { columns: ['a', 'b'] } })).toEqual({ groups: ['x', 'y'], measures: ['rho', 'n'] });
});

test('a table of a call names its columns so that the server can', () => {
  const table = { id: 't', title: 'Т', origin: 'web', columns: [{ name: 'a' }], rows: [[1]] };
  const withColumn = (name: string) => faults({ ...table, columns: [{ name }] }, inlineDatasetSchema);
  // Letters outside ASCII are allowed in a column name, unlike in the id of a slice.
  expect(withColumn('сумма')).toBeUndefined();
  // The case of the letters doesn't help a name past the reservation, and the message quotes it as
  // it was written.
  expect(withColumn('File_Row_Number')).toEqual([
    'columns.0.name: "File_Row_Number" is reserved: a column name cannot start with "_" or be "file_row_number"; pick another',
  ]);
  expect(withColumn('a\0')).toEqual(['columns.0.name: a column name cannot hold a NUL character']);
});

test('a dashboard that carries its numbers counts money in roubles, and names where they come from', () => {
  // The money column has no currency and the table no provenance, so one table serves both checks:
  // with provenance it is read and the currency filled in, without it the table is refused.
  const column = { id: 'v', title: 'В', semantic: { t: 'money' } };
  const table = { id: 't', kind: 'table', title: 'Т', columns: [column], rows: [[5]] };
  const read = (block: object) => shownSpecSchema.safeParse({ title: 'Д', blocks: [block] });
  const { data } = read({ ...table, provenance: { dataset: 'ds' } });
  // The currency comes from the schema, as the input names none.
  expect(data?.blocks[0]).toMatchObject({ columns: [{ semantic: { t: 'money', currency: 'RUB' } }] });
  expect(read(table).error?.issues[0]?.message).toMatch(/^provenance { "dataset": "<dataset id>" } is required/);
  expect(read({ id: 'x', kind: 'video' }).error?.issues[0]?.message).toBe(
    '"video" is not supported at this stage; supported block kinds: section, number, chart, table, insight, note',
  );
});

// In order of preference: the dataset's own title, then the file name of a source. The web source
// stands first in the second case and is passed over. An empty title counts as none, and with just
// a web source no name is left.
test.each([
  [{ title: 'Продажи', sources: ['file'] }, 'Продажи'],
  [{ sources: ['web', 'file'] }, 'продажи.csv'],
  [{ title: '', sources: ['web'] }, undefined],
  [{}, undefined],
])('the dataset %j is known as %s', (dataset, title) => {
  const sources = [
    { id: 'web', kind: 'web', title: 'Обзор' },
    { id: 'file', kind: 'file', title: 'Файл', file: 'продажи.csv' },
  ];
  // The sources are the same in each case; what changes is which of them the dataset names.
  const spec = artifactSpecV2Schema.parse({ ...SPEC, sources, datasets: [{ id: 'ds', version: 1, ...dataset }] });
  expect(datasetTitle(spec, 'ds')).toBe(title);
});

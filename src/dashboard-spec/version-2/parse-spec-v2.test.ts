/*
 * Checks the reading of version 2 from raw input to references, by changing one sound dashboard
 * and comparing the messages. Small builders make the changed blocks, and errorsOf turns the
 * result into a list that is empty when the dashboard is accepted. The later tests cover lenient
 * reading, the limit on errors and the repair of damaged JSON.
 */
import { expect, test } from 'vitest';
import { parseArtifactSpecV2, READ_OPTIONS_V2, readInputV2 } from './parse-spec-v2.ts';

/**
 * Three measures that differ in whether they add up: a sum does, an average doesn't, and neither
 * does a sum of percentages.
 */
const sum = { id: 'total', agg: 'sum', column: 'Сумма' };
const average = { id: 'mean', agg: 'avg', column: 'Сумма' };
const percent = { id: 'part', agg: 'sum', column: 'Доля', semantic: { t: 'percent' } };
/**
 * The cases change this by whole top-level fields. The slice total has one measure and can be
 * named alone; many has four and pairs two, so they can't.
 */
const SPEC = {
  version: 2,
  title: 'Продажи',
  sources: [{ id: 'file', kind: 'file', title: 'Файл' }],
  datasets: [{ id: 'ds', version: 1, sources: ['file'] }],
  slices: {
    total: { dataset: 'ds', measures: [sum] },
    many: {
      dataset: 'ds',
      group_by: ['Регион'],
      measures: [sum, average, percent, { ...percent, id: 'share', share: true }],
    },
    pairs: { dataset: 'ds', correlation: { columns: ['a', 'b'] } },
  },
  blocks: [{ id: 'text', kind: 'note', text: 'Всего {{total}}' }],
};

/**
 * The change is laid over the base one level deep: given slices replace the whole set, which is
 * why a case that adds one spreads the others in again.
 */
const errorsOf = (change: object, options = {}) => {
  const parsed = parseArtifactSpecV2({ ...SPEC, ...change }, options);
  return parsed.ok ? [] : parsed.errors.map(({ message }) => message);
};
/**
 * Blocks are named b0, b1 and so on by position, unless a block brings its own id, which wins
 * because it is spread later.
 */
const withBlocks = (...blocks: readonly object[]) => ({
  blocks: blocks.map((block, index) => ({ id: `b${index}`, ...block })),
});
const chart = (type: string, slice: string, enc: object) =>
  withBlocks({ kind: 'chart', chart: { type, title: 'Г', slice, enc } });
/**
 * The note after the insight becomes b1, which gives the evidence a later block to point to.
 */
const insight = (more: object) => withBlocks({ kind: 'insight', title: 'В', ...more }, { kind: 'note', text: 'Т' });
const number = (value: string, more = {}) => withBlocks({ kind: 'number', title: 'Ч', value, ...more });

// These border on refused cases: evidence that comes later, a share of the percentages whose plain
// sum is refused, and a comparison that names a measure and a row.
test.each([
  ['as it is', {}],
  ['with evidence of later blocks and slices', insight({ evidence: ['b1', 'total'], condition: 'total > 5' })],
  ['with shares piled up', chart('streamgraph', 'many', { x: 'Регион', y: ['total', 'share'] })],
  ['with a correlogram', chart('correlogram', 'pairs', { x: 'x', y: 'y', value: 'rho' })],
  ['with a comparison', number('total', { compare: { label: 'к {{total}}', value: 'many.mean[0]', good: 'up' } })],
])('a sound dashboard is accepted %s', (_, change) => {
  expect(errorsOf(change)).toEqual([]);
});

const NOT_ADDED = 'and its values do not add up in a sunburst; use';

// Each row holds a change and the exact messages it leads to, in order. In the insight case
// evidence comes first, then the body, then the condition, which is the order in which blockErrors
// works.
test.each<[change: object, ...errors: string[]]>([
  [{ datasets: [SPEC.datasets[0], SPEC.datasets[0]] }, 'datasets: each dataset id may appear once'],
  [{ sources: [SPEC.sources[0], SPEC.sources[0]] }, 'sources: each source id may appear once'],
  [{ sources: undefined }, 'datasets[0].sources: source "file" is not in sources'],
  [
    { slices: { ...SPEC.slices, other: { dataset: 'd2', measures: [sum] } } },
    'slices.other.dataset: "d2" is not in datasets',
  ],
  [
    {
      blocks: [...SPEC.blocks, ...SPEC.blocks],
      rows: [
        {
          blocks: [
            { id: 'text', width: '1' },
            { id: 'b', width: '1' },
          ],
        },
      ],
    },
    'blocks[1] ("text"): duplicate block id "text"',
    'rows[0].blocks[1]: unknown block "b"',
  ],
  [
    number('сумма', { compare: { label: '', value: 'toString', good: 'up' } }),
    'blocks[0] ("b0"): "сумма" is not a slice reference; use "slice", "slice.measure" or "slice.measure[row]"',
    'blocks[0] ("b0"): "toString": slice "toString" is not defined in slices',
  ],
  [
    insight({ condition: 'many > pairs', body: '{{total.x}}', evidence: ['none'] }),
    'blocks[0] ("b0"): evidence "none" is neither a block id nor a slice',
    'blocks[0] ("b0"): "total.x": slice "total" has no column "x"; use one of: total',
    'blocks[0] ("b0"): "many": slice "many" has 4 measures; name one as {{many.<measure>}}',
    'blocks[0] ("b0"): "pairs": slice "pairs" has 2 measures; name one as {{pairs.<measure>}}',
  ],
  [insight({ condition: 'total >' }), 'blocks[0] ("b0"): condition "total >": unexpected end of condition'],
  [withBlocks({ kind: 'table', title: 'Т', slice: 'none' }), 'blocks[0] ("b0"): slice "none" is not defined in slices'],
  [
    chart('bar', 'many', { x: 'region', y: ['total', 'sum'] }),
    'blocks[0] ("b0"): enc refers to "region", which slice "many" does not output; use one of: Регион, total, mean, part, share',
    'blocks[0] ("b0"): enc refers to "sum", which slice "many" does not output; use one of: Регион, total, mean, part, share',
  ],
  [
    chart('sunburst', 'many', { y: ['Регион', 'mean', 'total'], value: 'part' }),
    `blocks[0] ("b0"): "Регион" is a group of the slice ${NOT_ADDED} a sum, a count or a share of them`,
    `blocks[0] ("b0"): "mean" is avg ${NOT_ADDED} a sum, a count or a share of them`,
    `blocks[0] ("b0"): "part" is a sum of percentages ${NOT_ADDED} a share of a sum`,
  ],
  [
    chart('correlogram', 'total', { x: 'total' }),
    'blocks[0] ("b0"): correlogram draws a correlation slice, the server counts it; slice "total" has no "correlation": { "correlation": { "columns": [...] } }',
    'blocks[0] ("b0"): correlogram enc is x "x", y "y", value "rho"',
  ],
  [
    chart('correlogram', 'pairs', { x: 'x', y: ['y'], value: 'rho' }),
    'blocks[0] ("b0"): correlogram enc is x "x", y "y", value "rho"',
  ],
])('what a dashboard refers to must be there: %j', (change, ...errors) => {
  // The whole list is compared, so an extra or repeated message fails the test as well.
  expect(errorsOf(change)).toEqual(errors);
});

test('texts are checked only while their author can mend them', () => {
  // The title holds one fault of form and one of reference. Lenient reading silences the first,
  // while the missing slice is told either way.
  const sums = withBlocks({ kind: 'section', title: '{{total / 2}} {{none}}' });
  const none = 'blocks[0] ("b0"): "none": slice "none" is not defined in slices';
  expect(errorsOf(sums)).toEqual([expect.stringContaining('arithmetic inside'), none]);
  expect(errorsOf(sums, READ_OPTIONS_V2)).toEqual([none]);
});

test('errors name the block, and at most 30 of one kind are told', () => {
  expect(parseArtifactSpecV2({ ...SPEC, ...withBlocks({ kind: 'table', title: 'Т', slice: 'none' }) })).toEqual({
    ok: false,
    errors: [{ message: expect.any(String), block: 'b0' }],
  });
  // Each of the 45 notes lacks its text, which makes 45 faults of form. The first 30 are kept, so
  // the last one told has index 29. The shared id isn't mentioned, because references are checked
  // only after the form is right.
  const broken = errorsOf({ blocks: Array.from({ length: 45 }, () => ({ id: 'b', kind: 'note' })) });
  expect(broken).toHaveLength(30);
  expect(broken[29]).toMatch(/^blocks\.29\.text: /);
});

test('a dashboard is read from damaged text, text in its fields and numbers in text', () => {
  const { slices, ...rest } = SPEC;
  // Damage in layers: the limit is text, the slices are text within the dashboard, and the
  // dashboard is text with one closing bracket too many. The repairs are told from the outside in.
  const limited = JSON.stringify({ ...slices, total: { ...slices.total, limit: '20' } });
  expect(parseArtifactSpecV2(`${JSON.stringify({ ...rest, slices: limited })}}`)).toMatchObject({
    ok: true,
    spec: { slices: { total: { limit: 20 } } },
    repaired: [
      'the spec was a JSON string; parsed it',
      'spec: removed an extra closing bracket',
      'slices was a JSON string; parsed it',
      'slices.total.limit: the number was written as text "20"; read it as 20',
    ],
  });
  // Both fields are told in one go. Slices come first although blocks were given first, since the
  // fields are read in a fixed order.
  expect(readInputV2({ ...rest, blocks: 'a', slices: 'b' })).toEqual({
    ok: false,
    errors: [
      { message: expect.stringContaining('send slices as a JSON object') },
      { message: expect.stringContaining('send blocks as a JSON array') },
    ],
  });
  // The last three characters are the closing brackets of the correlation, of pairs and of the
  // slices. The text can still be read, but cut says that it ended early.
  expect(readInputV2({ ...rest, slices: limited.slice(0, -3) })).toMatchObject({ ok: true, cut: true });
});

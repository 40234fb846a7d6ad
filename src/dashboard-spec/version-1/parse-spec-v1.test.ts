/*
 * Runs whole specs of the first version through the parser and looks at what comes out: the mended
 * spec with its list of repairs, or the errors with their places. A stored dashboard covers the
 * successful path. The failing cases start from one small spec and change a few fields of it.
 * Stored specs are read leniently through AS_STORED; the error cases use the defaults.
 */
import { expect, test } from 'vitest';
import { parseArtifactSpec } from './parse-spec-v1.ts';
import stored from './stored-spec-v1.json';

const ROUBLES = { t: 'money', currency: 'RUB' };
/**
 * Turns off both optional checks, so texts in number columns and unreadable braces are no errors.
 */
const AS_STORED = { strictAmounts: () => false, strictText: () => false };

test('a dashboard that was stored long ago is shown with its numbers', () => {
  const read = parseArtifactSpec(stored, AS_STORED);
  // Fields not listed here may differ, but arrays must have the same length, so a lost or added
  // block or repair fails the test.
  expect(read).toMatchObject({
    ok: true,
    spec: {
      title: 'Продажи за первый квартал',
      datasets: [{ id: 'sales', grade: 'file_exact', columns: [{ semantic: ROUBLES }] }],
      values: { total: { value: 4_700_000, semantic: ROUBLES, grade: 'model_interpretation' } },
      blocks: [
        { kind: 'section' },
        { kind: 'number', value: 'total' },
        { kind: 'chart', chart: { type: 'column_time', provenance: { dataset: 'sales' } } },
        {
          kind: 'table',
          columns: [{ semantic: { t: 'region' } }, { semantic: ROUBLES }],
          rows: [
            ['Омск', 1_200_000],
            ['Тверь', 3_500_000],
            ['Псков', null],
          ],
          total: ['Всего', 4_700_000],
          highlight: { column: 'amount', values: ['3500000'] },
        },
        { kind: 'insight', variant: 'anomaly', status: 'holds' },
      ],
    },
    repaired: [
      'values was a JSON string; parsed it',
      'blocks[2] ("months"): chart.provenance.dataset set to the only dataset "sales"',
      'blocks[3] ("regions"): column "Сумма" ("amount"): amounts written as text became numbers with semantic "money"',
      'blocks[4] ("march"): kind "anomaly" became kind "insight" with variant "anomaly"',
    ],
  });
  // The same spec as one JSON text, read with the default options, must give the same result. Had
  // the first read failed, the expected `spec` would be false and could not match.
  expect(parseArtifactSpec(JSON.stringify(stored))).toMatchObject({ ok: true, spec: read.ok && read.spec });
});

/**
 * The id is of unknown type so that the last test can pass numbers.
 */
const note = (id: unknown, text = 'Т') => ({ id, kind: 'note', text });
/**
 * As it stands this table has one error under the default options: its only cell is a text in a
 * column of counts. Cases about something else replace `rows` to get rid of it.
 */
const table = (more: object) => ({
  id: 't',
  kind: 'table',
  title: 'Т',
  columns: [{ id: 'a', title: 'А', semantic: { t: 'count' } }],
  rows: [['много']],
  provenance: { dataset: 'ds' },
  ...more,
});
/**
 * The changes are spread over this one level deep, so a case that names `blocks` or `datasets`
 * replaces the whole list.
 */
const SPEC = { title: 'Д', datasets: [{ id: 'ds', title: 'Д' }], blocks: [note('n')] };
const RAW = (shown: string) =>
  `blocks[0] ("n"): ${shown}: only {{value_id}} from values is shown as a number, anything else inside {{…}} the reader would see raw; put the computed number into values and reference it by its id`;

// Each case is a change followed by a part of each expected message, in order. "{{toString}}"
// makes sure that a name which plain objects inherit doesn't pass for a defined value. A second
// placement of "n" and the unknown "x" are both told from the same row.
test.each<[object, ...string[]]>([
  [{ title: ' ', metrics: 5 }, 'title', 'metrics'],
  [{ blocks: 'нет' }, 'blocks: is a string but not valid JSON'],
  [{ blocks: [] }, 'blocks: must be a non-empty array of blocks'],
  [
    { datasets: [{ id: 'ds', title: 'Д', columns: [{}] }] },
    'datasets[0].columns[0].id',
    'datasets[0].columns[0].title',
    'datasets[0].columns[0].semantic',
  ],
  [{ datasets: [{ id: 'ds', title: 'Д', sources: ['s'] }] }, 'datasets[0].sources: source "s" is not in sources'],
  [
    { values: { 'a b': { value: 1, semantic: { t: 'pp' } } } },
    'values.a b: value ids must match [A-Za-z0-9_.-]+ so that {{id}} can refer to them',
  ],
  [
    { values: { a: { value: 1, semantic: { t: 'pp' }, metric: 'm' } } },
    'values.a.metric: metric "m" is not in metrics',
  ],
  [{ blocks: [note('7'), note('7')] }, 'blocks[1] ("7"): duplicate block id "7"'],
  [
    { blocks: [note('n', '{{toString}}')] },
    'blocks[0] ("n"): value "toString" is not defined in values; add it there or remove the reference',
  ],
  [{ blocks: [note('n', '{{a + b}} {{')] }, RAW('{{a + b}}'), RAW('unpaired {{ or }}')],
  [
    { blocks: [table({})] },
    'blocks[0] ("t"): column "А" ("a"): "много" is not a number; write the value as a number (1200000, not "1,2 млн ₽"); the window adds the scale and the currency sign itself',
  ],
  [
    { blocks: [table({ rows: [[1, 2]], provenance: { dataset: 'x' } })] },
    'blocks[0] ("t"): rows[0] has 2 cells, expected 1 (one per column)',
    'blocks[0] ("t"): provenance refers to dataset "x" that is not in datasets',
  ],
  [
    { datasets: [], blocks: [table({ rows: [], provenance: undefined })] },
    'blocks[0] ("t"): provenance { "dataset": "<dataset id>" } is required',
  ],
  [
    {
      rows: [
        { blocks: [{ id: 'n', width: '1' }] },
        {
          blocks: [
            { id: 'n', width: '1' },
            { id: 'x', width: '1' },
          ],
        },
      ],
    },
    'rows[1].blocks[0]: block "n" is already placed in an earlier row',
    'rows[1].blocks[1]: unknown block "x"',
  ],
])('its author is told what to change: %j', (change, ...expected) => {
  const read = parseArtifactSpec({ ...SPEC, ...change });
  // A spec that is accepted by mistake gives an empty list, which then fails on its length.
  const messages = read.ok ? [] : read.errors.map(({ message }) => message);
  // Without this an extra message would be compared with undefined, and a missing one would go
  // unnoticed.
  expect(messages).toHaveLength(expected.length);
  for (const [index, message] of messages.entries()) expect(message).toContain(expected[index]);
});

test('a broken reference is told once, with its block', () => {
  // Both spellings trim to the id "sum", yet one error is expected. The stored spec has five
  // blocks, so the added note stands at index 5.
  const blocks = [...stored.blocks, note('sum', 'Всего {{sum}}, снова {{ sum }}')];
  // An exact comparison: a second error for the same id would fail it.
  expect(parseArtifactSpec({ ...stored, blocks }, AS_STORED)).toEqual({
    ok: false,
    errors: [
      {
        message: 'blocks[5] ("sum"): value "sum" is not defined in values; add it there or remove the reference',
        block: 'sum',
      },
    ],
  });
});

test('texts that are no numbers stay in a stored dashboard', () => {
  // Both blocks appear in the error cases above, where the default options refuse them. Here their
  // texts must come through unchanged.
  const read = parseArtifactSpec({ ...SPEC, blocks: [table({}), note('n', '{{a + b}}')] }, AS_STORED);
  expect(read).toMatchObject({ ok: true, spec: { blocks: [{ rows: [['много']] }, { text: '{{a + b}}' }] } });
});

test('of many errors the first are told, and the number of the others', () => {
  // The ids are the numbers 0 to 30, not strings, so each of the 31 notes brings an error.
  const read = parseArtifactSpec({ ...SPEC, blocks: Array.from({ length: 31 }, (_, index) => note(index)) });
  const errors = read.ok ? [] : read.errors;
  // The length is 31 again, but made up differently: the 30 errors that MAX_REPORTED_ERRORS allows
  // and a closing line that counts the one left over.
  expect(errors).toHaveLength(31);
  expect(errors.at(-1)).toEqual({ message: '…and 1 more errors; fix these first' });
});

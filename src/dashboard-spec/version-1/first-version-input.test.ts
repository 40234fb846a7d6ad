/*
 * Checks the two repairs that come before a spec's form is checked: fields sent as the text of
 * their JSON, and raw blocks with an old kind or without a dataset. Both are also tested for what
 * they must leave alone.
 */
import { expect, test } from 'vitest';
import { coerceJsonStrings, repairRawBlock } from './first-version-input.ts';

test('fields that can’t be read keep none of the others from being read', () => {
  // One field for each outcome: `values` can be parsed, `blocks` can't, `rows` is a list already,
  // and `datasets` never closes its brackets.
  const input = { title: 'Д', values: '{"a": {"value": 1}}', blocks: '[{a}]', rows: [], datasets: '['.repeat(65) };
  // The brackets are balanced, so depth is the only fault: 65 levels against the 64 allowed.
  const deep = `${'['.repeat(65)}${']'.repeat(65)}`;
  expect(coerceJsonStrings({ ...input, metrics: deep })).toEqual({
    value: { ...input, values: { a: { value: 1 } }, metrics: deep },
    repaired: ['values was a JSON string; parsed it'],
    errors: [
      expect.stringMatching(/^blocks: .+, near "\[\{a}]"\); send blocks as a JSON array, not as a string$/),
      expect.stringMatching(/^datasets: .+ send datasets as a JSON array/),
      'metrics: is a string but not valid JSON (nested deeper than 64 levels); send metrics as a JSON array, not as a string',
    ],
    broken: new Set(['blocks', 'datasets', 'metrics']),
  });
});

test('a whole that is no record has one error', () => {
  const errorsOf = (input: unknown) => coerceJsonStrings(input).errors;
  const noRecord = ['the spec must be a JSON object with title, values and blocks'];
  // The text "[1]" parses well but gives a list, so it ends with the same message as the list
  // itself. "{a}" fails earlier, and its parse error keeps this one from being added.
  expect([null, [], '[1]', 5].map(errorsOf)).toEqual([noRecord, noRecord, noRecord, noRecord]);
  expect(errorsOf('{a}')).toEqual([
    expect.stringMatching(/^the spec is a string but not valid JSON \(.+, near "\{a}"\); send it as a JSON object$/),
  ]);
});

const FILLED = 'provenance.dataset set to the only dataset "d"';

// An empty dataset counts as missing, while the note beside it is kept. Where `chart` is null, the
// provenance goes on the block itself.
test.each([
  [
    { kind: 'anomaly', id: 'a' },
    { kind: 'insight', id: 'a', variant: 'anomaly' },
    'kind "anomaly" became kind "insight" with variant "anomaly"',
  ],
  [{ kind: 'chart', chart: {} }, { kind: 'chart', chart: { provenance: { dataset: 'd' } } }, `chart.${FILLED}`],
  [
    { kind: 'table', provenance: { dataset: '', note: 'n' } },
    { kind: 'table', provenance: { dataset: 'd', note: 'n' } },
    FILLED,
  ],
  [{ kind: 'chart', chart: null }, { kind: 'chart', chart: null, provenance: { dataset: 'd' } }, FILLED],
])('the raw block %j is mended', (block, mended, note) => {
  expect(repairRawBlock(block, 'd')).toEqual({ block: mended, repaired: [note] });
});

// In turn: no single dataset is known, the provenance is no record, it names a dataset already,
// the kind carries none, and the block is no record.
test.each([
  [{ kind: 'table' }, undefined],
  [{ kind: 'table', provenance: 'e' }, 'd'],
  [{ kind: 'table', provenance: { dataset: 'e' } }, 'd'],
  [{ kind: 'note' }, 'd'],
  ['note', 'd'],
])('the raw block %j stays as it is where the only dataset is %s', (block, dataset) => {
  expect(repairRawBlock(block, dataset)).toEqual({ block, repaired: [] });
});

import { expect, test } from 'vitest';
import { messageOf } from '../../shared/message-of.ts';
import { parseJson, repairJson } from './repair-json.ts';

const RESEND = 'Call show_artifact again in this turn with the full spec and the artifactId from this receipt';
const FENCE = '```';

test.each<[text: string, value: unknown, ...repaired: string[]]>([
  ['{"a": [1, {"b": "}"}]}', { a: [1, { b: '}' }] }],
  [`${FENCE}json\n{"a": 1}\n${FENCE}`, { a: 1 }, 'removed the code fence around the JSON'],
  [
    `${FENCE}json\n{"a": 1}\n${FENCE}\nГотово.`,
    { a: 1 },
    'dropped text before the JSON',
    'dropped text after the end of the JSON',
  ],
  ['{"a": [1, 2, ], "b": ",]", }', { a: [1, 2], b: ',]' }, 'removed a trailing comma before a closing bracket'],
  ['{"a": [[1, 2}', { a: [[1, 2]] }, 'added a missing closing bracket'],
  ['{"a": 1]} }', { a: 1 }, 'removed an extra closing bracket'],
  ['{"a": "раз\n\tдва\\"\r"}', { a: 'раз\n\tдва"\r' }, 'escaped a line break inside a string'],
  ['[{"__proto__": 1,}]', JSON.parse('[{"__proto__": 1}]'), 'removed a trailing comma before a closing bracket'],
])('%j is read with a word on what was mended', (text, value, ...repaired) => {
  expect(repairJson(text)).toEqual({ ok: true, value, repaired, cut: false });
});

test.each<[text: string, value: unknown, note: string, field?: string]>([
  ['{"version": 2, "title": "Прод"', { version: 2 }, 'cut off after "version"; the fields after it did not arrive'],
  ['{', {}, 'cut off after the spec; the fields after it did not arrive'],
  [
    '{"title": "Д", "blocks": [{"id": "a"}, {"no": [1]}, {"id": "c", "text": "оборв',
    { title: 'Д', blocks: [{ id: 'a' }, { no: [1] }] },
    'cut off inside "blocks": kept the whole entries a, #1; the unfinished entry after "#1" was dropped whole and nothing after the cut arrived',
  ],
  [
    '{"slices": {"a": {"dataset": "d"}, "b": {"data',
    { slices: { a: { dataset: 'd' } } },
    'cut off inside "slices": kept the whole entries a; the unfinished entry after "a" was dropped whole and nothing after the cut arrived',
  ],
  [
    '{"blocks": [{"id": "a"',
    { blocks: [] },
    'cut off inside "blocks": its first entry was unfinished and was dropped whole; nothing after the cut arrived',
  ],
  [
    '[{"id": "a"}, {"id": "b"}, {',
    [{ id: 'a' }, { id: 'b' }],
    'cut off inside "blocks": kept the whole entries a, b; the unfinished entry after "b" was dropped whole and nothing after the cut arrived',
    'blocks',
  ],
])('of %j only whole entries are kept', (text, value, note, field) => {
  expect(repairJson(text, { field })).toEqual({
    ok: true,
    value,
    repaired: [`the JSON was ${note}. ${RESEND}`],
    cut: true,
  });
});

test.each(["{'a': 1}", '{a: 1}', '{"a": NaN}', '{"a": 1 // один\n}', 'Вот и всё', ' ', '{"a" 1}'])(
  'nothing is guessed of %j: the reason is that of the text as it was given',
  (text) => {
    expect(repairJson(text)).toEqual({ ok: false, reason: faultOf(text) });
  },
);

function faultOf(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    return messageOf(error);
  }
}

test('up to 64 brackets may be open at once', () => {
  const nested = (depth: number) => '['.repeat(depth) + ']'.repeat(depth);
  const tooDeep = { ok: false, reason: 'nested deeper than 64 levels' };
  expect([nested(64), nested(64).slice(0, -1)].map((text) => repairJson(text).ok)).toEqual([true, true]);
  expect([nested(65), `{"a": ${nested(64)},`].map((text) => repairJson(text))).toEqual([tooDeep, tooDeep]);
});

test('the fault of a long text is shown with what stands around it', () => {
  const text = `{"a": "${'x'.repeat(100)}", "b" "c"}`;
  expect(parseJson(text)).toMatchObject({ reason: expect.stringMatching(/, near "x+\\", \\"b\\" \\"c\\"}"$/) });
});

/*
 * Checks that canonicalize gives a value the same text whatever the order of its keys, and that a
 * value without such a text is refused with the path of its first defect. Tables of fixed cases
 * come first, then a repeatable random run, and last the zod schema that relies on the same check.
 */
import { expect, test } from 'vitest';
import {
  canonicalize,
  describeJsonDefect,
  JsonDefectError,
  type JsonPath,
  rawJsonSchema,
  wireNormalize,
} from './canonical-json.ts';

test.each([
  [{ b: 1, a: [undefined, -0, 1e21], B: 'я\n' }, '{"B":"я\\n","a":[null,0,1e+21],"b":1}'],
  [[100, 1.5, 1e20, 0.000001, 1e-7, -2.5e-9], '[100,1.5,100000000000000000000,0.000001,1e-7,-2.5e-9]'],
  ['"\\/\b\t\n\f\r\u001f\u007f\u2028 😀', '"\\"\\\\/\\b\\t\\n\\f\\r\\u001f\u007f\u2028 😀"'],
  [{ '\ue000': 1, '😀': 2, ab: 3, a: 4, 10: 5, 9: 6 }, '{"10":5,"9":6,"a":4,"ab":3,"😀":2,"\ue000":1}'],
  [{ 10: '"\\u0000', 9: '\\u0000' }, '{"10":"\\"\\\\u0000","9":"\\\\u0000"}'],
  [{ a: undefined, b: { c: undefined }, d: undefined, e: null }, '{"b":{},"e":null}'],
  [JSON.parse('{"b":1,"__proto__":{"a":2}}'), '{"__proto__":{"a":2},"b":1}'],
  [Object.assign(Object.create(null), { toJSON: 'data' }), '{"toJSON":"data"}'],
])('%j has one text', (value, text) => {
  expect(canonicalize(value)).toBe(text);
});

class Money {
  amount = 1;
}

/**
 * The innermost value stands at exactly the given level: nested(3) is [[[]]], with the top list as
 * level 1.
 */
const nested = (levels: number, innermost: unknown = []): unknown =>
  levels === 1 ? innermost : [nested(levels - 1, innermost)];

const USE_WIRE_NORMALIZE = 'pass the value through wireNormalize() first';
/**
 * A row with two defects expects the one whose key sorts first, so "a" is reported and not "z". In
 * the last row the list itself is at level 128 and its undefined member at 129, which is refused
 * because depth is checked before absence.
 */
const refusals: [string, unknown, string, JsonPath][] = [
  ['a NUL', { parts: [{ text: 'a\0' }] }, 'string contains a NUL character', ['parts', 0, 'text']],
  ['half an emoji at the end', ['ok 😀', 'a\ud83d'], 'string contains an unpaired high surrogate', [1]],
  ['half an emoji at the start', { a: '\ude00a' }, 'string contains an unpaired low surrogate', ['a']],
  ['a key with a NUL', { a: { 'b\0': 1 } }, 'key contains a NUL character', ['a', 'b\0']],
  ['no number', { z: Number.NaN, a: [-Infinity] }, 'non-finite number -Infinity', ['a', 0]],
  ['a function', { f: () => 1 }, 'unsupported value type "function"', ['f']],
  ['a big integer', [1n], 'unsupported value type "bigint"', [0]],
  ['a date', { at: new Date(0) }, `callable toJSON; ${USE_WIRE_NORMALIZE}`, ['at']],
  ['a map', { a: new Map() }, 'unsupported value type "Map"', ['a']],
  ['an instance', [new Money()], 'unsupported value type "Money"', [0]],
  ['a derived list', [new (class Rows extends Array {})()], 'unsupported value type "Rows"', [0]],
  [
    'a getter',
    {
      // Throws when run, so the row holds only while members are inspected through their property
      // descriptors.
      get a(): never {
        throw new Error('was run');
      },
    },
    `accessor property; ${USE_WIRE_NORMALIZE}`,
    ['a'],
  ],
  ['129 levels', nested(129), 'nesting exceeds 128 levels', Array(128).fill(0)],
  ['an absent value too deep', nested(128, [undefined]), 'nesting exceeds 128 levels', Array(128).fill(0)],
];

test.each(refusals)('%s is refused at its place', (_, value, message, path) => {
  expect(describeJsonDefect(value)).toEqual({ message, path });
  expect(() => canonicalize(value)).toThrow(JsonDefectError);
});

test('128 levels pass', () => {
  expect(describeJsonDefect(nested(128))).toBeNull();
});

test('the error tells the place', () => {
  expect(() => canonicalize({ parts: [{ text: '\0' }] })).toThrow(
    'canonicalize: string contains a NUL character at parts.0.text',
  );
  expect(() => canonicalize(undefined)).toThrow('canonicalize: value is undefined');
  // An absent value is no defect: the encoder reports it by returning false, and only canonicalize
  // turns that into an error.
  expect(describeJsonDefect(undefined)).toBeNull();
});

test('a date encodes after wireNormalize', () => {
  // JSON.stringify calls the date's toJSON and leaves out the function member, so plain data
  // remains.
  expect(canonicalize(wireNormalize({ at: new Date(0), f: () => 1 }))).toBe('{"at":"1970-01-01T00:00:00.000Z"}');
  expect(() => wireNormalize(undefined)).toThrow('wireNormalize: value is not JSON-serializable');
});

test('parsed canonical text and any order of keys give the same text', () => {
  let seed = 1;
  const random = (below: number) => {
    // A fixed seed repeats the same values on every run. The product stays below 2^53, so the
    // arithmetic is exact.
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  const texts = ['', 'a', 'B', '😀', '\ue000', '10', '9', '__proto__', 'constructor', 'я"\\\n'];
  const make = (depth: number): unknown => {
    // Below depth 4 only kinds 0 to 3 can come up, which are scalars, so the recursion ends.
    const kind = random(depth > 4 ? 4 : 6);
    if (kind === 0) return [null, true, false][random(3)];
    if (kind === 1) return (random(2000) - 1000) * 10 ** (random(60) - 30);
    if (kind < 4) return texts[random(texts.length)];
    const values = Array.from({ length: random(6) }, () => make(depth + 1));
    // fromEntries keeps "__proto__" as an own key, where plain assignment would set the prototype.
    // When a key is drawn twice, the last value wins.
    return kind === 4 ? values : Object.fromEntries(values.map((value) => [texts[random(texts.length)], value]));
  };
  const reversed = (value: unknown): unknown => {
    // The order of a list is part of its content, so only the members inside it are reversed.
    if (Array.isArray(value)) return value.map(reversed);
    if (typeof value !== 'object' || value === null) return value;
    return Object.fromEntries(
      Object.entries(value)
        .reverse()
        .map(([key, member]) => [key, reversed(member)]),
    );
  };
  for (let i = 0; i < 500; i += 1) {
    const value = [make(0), make(0)];
    const text = canonicalize(value);
    expect(canonicalize(JSON.parse(text))).toBe(text);
    expect(canonicalize(reversed(value))).toBe(text);
  }
});

test('a raw record passes as the very object, or is refused with its first defect', () => {
  const raw = JSON.parse('{"b":1,"__proto__":{"x":1},"a":[]}');
  expect(rawJsonSchema.parse(raw)).toBe(raw);
  for (const other of [[], null, 'text', undefined]) {
    expect(rawJsonSchema.safeParse(other).error?.issues).toMatchObject([{ message: 'raw must be a JSON object' }]);
  }
  // Only one issue is expected although "b" is defective too, since the check stops at the first
  // defect in key order.
  expect(rawJsonSchema.safeParse({ a: { n: Number.NaN }, b: '\0' }).error?.issues).toMatchObject([
    { path: ['a', 'n'], message: 'raw is not canonicalizable: non-finite number NaN' },
  ]);
});

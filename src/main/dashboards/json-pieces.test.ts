/*
 * Checks that the pieces from jsonPieces join into the very text that JSON.stringify gives, and
 * that a long list doesn't come in one piece.
 */
import { expect, test } from 'vitest';
import { jsonPieces } from './json-pieces.ts';

/**
 * At 200 entries a piece, 1001 rows make five full pieces and a last one with a single row.
 */
const rows = Array.from({ length: 1001 }, (_, row) => [row, 'Омск "1"', null]);

test.each<[unknown]>([
  [{ summary: { title: 'Продажи' }, version: { spec: { slices: { all: { rows } } }, label: undefined, parts: {} } }],
  [[{ rows }, []]],
  [JSON.parse('{"__proto__":{"1":true},"empty":{}}')],
  ['текст'],
])('the pieces of %# make up the whole text', (value) => {
  const pieces = [...jsonPieces(value)];
  expect(pieces.join('')).toBe(JSON.stringify(value));
});

test('a long list is cut', () => {
  expect(Math.max(...[...jsonPieces({ rows })].map(({ length }) => length))).toBeLessThan(10_000);
});

/*
 * Compares the joined pieces with JSON.stringify and bounds their length.
 */
import { expect, test } from 'vitest';
import { jsonPieces } from './json-pieces.ts';

const rows = Array.from({ length: 1001 }, (_, row) => [row, 'Омск "1"', null]);
/**
 * 90,010 characters, so the text is cut into three slices.
 */
const long = 'Текст "1"\n'.repeat(9001);

async function piecesOf(value: unknown): Promise<readonly string[]> {
  const pieces: string[] = [];
  for await (const piece of jsonPieces(value)) pieces.push(piece);
  return pieces;
}

test.each<[unknown]>([
  [{ summary: { title: 'Продажи' }, version: { spec: { slices: { all: { rows } } }, label: undefined, parts: {} } }],
  [[{ rows }, [], undefined, { text: long, absent: undefined }]],
  [JSON.parse('{"__proto__":{"1":true},"empty":{}}')],
  ['текст'],
])('the pieces of %# make up the whole text', async (value) => {
  expect((await piecesOf(value)).join('')).toBe(JSON.stringify(value));
});

test('long lists and long texts are cut', async () => {
  const pieces = await piecesOf({ rows: [...rows, ...rows, ...rows], deep: [{ long }] });
  // A piece ends once it reaches 32,768 characters. The slice that gets it there may add some
  // 42,600, escapes included, which stays below this bound.
  expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThan(100_000);
});

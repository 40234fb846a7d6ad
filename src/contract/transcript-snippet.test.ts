/*
 * Pins down that adjacent matches stay separate pieces, empty pieces are dropped and an emoji
 * survives whole.
 */
import { expect, test } from 'vitest';
import { snippetPieces } from './transcript-snippet.ts';

test('a snippet falls into plain and matched pieces', () => {
  expect(snippetPieces('план \u0002продаж\u0003\u0002и\u0003 на 😀')).toEqual([
    { text: 'план ', matched: false },
    { text: 'продаж', matched: true },
    { text: 'и', matched: true },
    { text: ' на 😀', matched: false },
  ]);
  expect(snippetPieces('')).toEqual([]);
});

/*
 * Checks how a stored cell reads for each column type: booleans as words, numbers with their
 * decimals, and moments with the clock time they were written with, whatever their offset. A text
 * that is no moment comes back unchanged.
 */
import { expect, test } from 'vitest';
import type { DatasetColumnType } from '../../../dashboard-spec/vocabulary.ts';
import { storedColumn } from './stored-column.ts';

test.each<[DatasetColumnType, string | number, string]>([
  ['boolean', 'true', 'да'],
  ['boolean', 'false', 'нет'],
  ['string', 'true', 'true'],
  ['number', 1000.55, '1 000,55'],
  ['integer', 4_276_380_012, '4 276 380 012'],
  ['date', '2024-05-07', '07.05.2024'],
  ['timestamp', '2024-05-07T10:15:00Z', '07.05.2024 10:15'],
  ['timestamp', '2024-05-07 00:00:00.000', '07.05.2024 00:00'],
  ['timestamp', '2024-05-07 23:59:30.5+03:00', '07.05.2024 23:59:30.5'],
  ['timestamp', 'вчера', 'вчера'],
])('a %s that is kept as %j reads "%s"', (type, cell, text) => {
  // No-break spaces become blanks, so the expected texts can be typed with plain ones.
  expect(storedColumn('a', 'А', type).write?.(cell).replaceAll('\u00a0', ' ')).toBe(text);
});

/*
 * Checks how a clock text and an optional date become a moment, or null when either can't be read.
 */
import { expect, test } from 'vitest';
import { atClock } from './wall-clock.ts';

/**
 * Without a zone the text is read as local time, which is what the wall clock shows.
 */
const at = (text: string) => new Date(text).getTime();

test.each([
  ['7:30', undefined, '2025-03-05T07:30:00'],
  ['07:31', undefined, '2025-03-04T07:31:00'],
  ['0:00', undefined, '2025-03-05T00:00:00'],
  ['7:30', '2025-03-04', '2025-03-04T07:30:00'],
  ['7:30', '2021-03-05', '2021-03-05T07:30:00'],
  ['23:59', '2028-02-29', '2028-02-29T23:59:00'],
])('at half past seven, the clock %s of the date %s is %s', (time, date, moment) => {
  // At 7:30 sharp a bare 7:30 means tomorrow, while a dated one may be now or in the past.
  expect(atClock(at('2025-03-04T07:30:00'), time, date)).toBe(at(moment));
});

test('what is no clock or no day of the calendar names no moment', () => {
  const wrong: [string, string?][] = [
    ['24:00'],
    ['9:5'],
    ['9:60'],
    [' 9:00'],
    ['9:00', '2025-02-30'],
    ['9:00', '2025-13-01'],
    ['9:00', '2025-01-00'],
    ['9:00', '25-01-01'],
    ['9:00', ''],
  ];
  expect(wrong.filter(([time, date]) => atClock(0, time, date) !== null)).toEqual([]);
});

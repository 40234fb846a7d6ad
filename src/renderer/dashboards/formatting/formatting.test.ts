/*
 * Pins down the texts that values, dates and bare numbers are shown as. Most cases are rows of a
 * table that pair an input with its expected text, and plain evens out the spaces before they are
 * compared. The remaining tests cover local time and extreme sizes.
 */
import { expect, test } from 'vitest';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { type DateGrain, type DateStyle, formatDate, parseDate } from './dates.ts';
import { formatValue } from './format-value.ts';
import { abbreviate, formatNumber, formatShare, storedNumber } from './numbers.ts';

/** No-break spaces can't be told from blanks in a listing. */
const plain = (text: string) => text.replaceAll('\u00a0', ' ');

const COUNT: Semantic = { t: 'count' };
/**
 * The capital letter matters: units are looked up in lower case, so the result reads "заказов".
 */
const ORDERS: Semantic = { t: 'count', unit: 'Заказ' };
const ROUBLES: Semantic = { t: 'money', currency: 'RUB' };
/**
 * Has no fixed digits, so the number's size decides: 0.5 gets two decimals.
 */
const NUMBER: Semantic = { t: 'number' };

// The last entry holds options and may be left out. The scale is chosen before rounding: 999950000
// is below a milliard, so it is divided by a million, and 999.95 without decimals reads "1 000
// млн". Small numbers keep two digits: 0.0042 needs four decimals, though two were asked for.
test.each<[unknown, Semantic, string, { exact?: boolean; sign?: boolean }?]>([
  [null, COUNT, '—'],
  ['', { t: 'text' }, '—'],
  ['  ', COUNT, '—'],
  ['много', COUNT, 'много'],
  ['12', COUNT, '12'],
  [-0.0042, { t: 'number', digits: 2 }, '−0,0042'],
  [0.004, { t: 'number', digits: 2 }, '+0,004', { sign: true }],
  [0.0042, NUMBER, '0,0042', { exact: true }],
  [0.0996, NUMBER, '0,10'],
  [0.42, { t: 'number', digits: 0 }, '0,42'],
  [0.042, { t: 'percent' }, '0,042%'],
  [0.4, { t: 'count', unit: 'заказ' }, '0,40 заказа'],
  [0.1 + 0.2 - 0.3, ROUBLES, '0 ₽', { sign: true, exact: true }],
  [999_999, COUNT, '999 999'],
  [1_000_000, COUNT, '1 млн'],
  [999_950_000, COUNT, '1 000 млн'],
  [-1_234_567, ROUBLES, '−1,2 млн ₽'],
  [1_234_567, ROUBLES, '1 234 567 ₽', { exact: true }],
  [1234.5, ROUBLES, '1 235 ₽'],
  [1234.5, ROUBLES, '1 234,50 ₽', { exact: true }],
  [5, { t: 'money' }, '5'],
  [5, ORDERS, '5 заказов'],
  [21, ORDERS, '21 заказ'],
  [2.5, ORDERS, '2,5 заказа'],
  [1_500_000, ORDERS, '1,5 млн заказов'],
  [12.3, { t: 'number', unit: 'кг' }, '12,3 кг'],
  [1_235_000, { t: 'number', unit: 'Тыс. руб.' }, '1 235 000 Тыс. руб.'],
  [12.34, { t: 'percent' }, '12,3%'],
  [12, { t: 'percent' }, '12,0%', { exact: true }],
  [1234.567, { t: 'percent' }, '1 234,57%', { exact: true }],
  [1234.567, NUMBER, '1 234,57', { exact: true }],
  [150.4, { t: 'percent' }, '150%'],
  [0, { t: 'pp' }, '0,0 п.п.'],
  [3, { t: 'pp' }, '+3,0 п.п.'],
  [0.5, NUMBER, '0,50'],
  ['2024-05', { t: 'date', grain: 'month' }, 'май 2024'],
])('%j as %j reads "%s"', (raw, semantic, text, options) => {
  expect(plain(formatValue(raw as string | number | null, semantic, options))).toBe(text);
});

// An undefined grain is guessed from the value's form: "2024-05" becomes a month and "2024-05-07"
// a day.
test.each<[string, DateGrain | undefined, DateStyle, string]>([
  ['2024-Q3', 'day', 'table', 'III кв. 2024'],
  ['2024-05', undefined, 'text', 'май 2024'],
  ['2024-05', undefined, 'table', '05.2024'],
  ['2024-05-07', undefined, 'text', '7 мая 2024'],
  ['2024-05-07', 'week', 'axis', '7 мая'],
  ['2024-05-07', 'day', 'table', '07.05.2024'],
  ['2024-05-07T10:00:00Z', 'quarter', 'text', 'II кв. 2024'],
  ['05.03.2024', 'day', 'text', '5 марта 2024'],
  ['Mar 5, 2024', 'day', 'text', '5 марта 2024'],
  ['Неделя 12', 'week', 'text', 'Неделя 12'],
  ['Неделя 12 2024', 'week', 'text', 'Неделя 12 2024'],
  ['итого', 'month', 'axis', 'итого'],
])('the date "%s" by %s in the style "%s" reads "%s"', (value, grain, style, text) => {
  expect(plain(formatDate(value, grain, style))).toBe(text);
});

// Months count from zero, so 2 is March. Both written forms must give the same local midnight.
test('a date is read in local time', () => {
  expect(parseDate('2024-03-31')).toEqual(new Date(2024, 2, 31));
  expect(parseDate('31.03.2024')).toEqual(new Date(2024, 2, 31));
});

// From 1e21 on, toFixed would write an exponent, so the digits come from a BigInt. Infinity has no
// scale and reads as a dash, and a share of a zero total is empty.
test('numbers keep their size whatever it is', () => {
  expect(plain(formatNumber(1e21, 0))).toBe('1 000 000 000 000 000 000 000');
  expect(abbreviate(Number.POSITIVE_INFINITY)).toEqual({ text: '—', suffix: '' });
  expect(formatShare(1, 8)).toBe('12,5%');
  expect(formatShare(1, 0)).toBe('');
});

// Fifteen significant digits are kept: 0.1 + 0.2 is written with 15 decimals, which drops the
// stray 4 in the seventeenth, and the zeros are then trimmed to "0,3". Whole numbers get no
// decimals.
test.each([
  [1000.55, '1 000,55'],
  [0.1 + 0.2, '0,3'],
  [-0.000_000_000_012, '−0,000000000012'],
  [9_007_199_254_740_991, '9 007 199 254 740 991'],
  [1234.567_890_123_456, '1 234,56789012346'],
])('%d is kept as "%s"', (value, text) => {
  expect(plain(storedNumber(value))).toBe(text);
});

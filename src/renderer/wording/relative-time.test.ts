/*
 * Pins both wordings of an age to one fixed moment, so each row gives an age in milliseconds with
 * its long and its short form. The rows sit on the edges where a unit or a calendar day changes.
 */
import { expect, test } from 'vitest';
import { relativeTime, shortRelativeTime } from './relative-time.ts';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/**
 * Two in the morning, local time: three hours earlier is already the day before, so the long form
 * still counts hours while the short one says «вчера».
 */
const NOW = new Date(2026, 4, 20, 2, 0).getTime();

test.each([
  [-HOUR, 'только что', 'сейчас'],
  [59 * SECOND, 'только что', 'сейчас'],
  [60 * SECOND, 'минуту назад', '1 мин'],
  [2 * MINUTE, '2 минуты назад', '2 мин'],
  [21 * MINUTE, '21 минуту назад', '21 мин'],
  [HOUR, 'час назад', '1 ч'],
  [3 * HOUR, '3 часа назад', 'вчера'],
  [25 * HOUR, 'вчера', 'вчера'],
  [47 * HOUR, 'вчера', '18 мая'],
  [48 * HOUR, '2 дня назад', '18 мая'],
  [11 * DAY, '11 дней назад', '9 мая'],
  [29 * DAY, '29 дней назад', '21 апр.'],
  [30 * DAY, 'месяц назад', '20 апр.'],
  [364 * DAY, '12 месяцев назад', '21 мая 2025'],
  [365 * DAY, 'год назад', '20 мая 2025'],
  [5 * 365 * DAY, '5 лет назад', '21 мая 2021'],
])('%i ms ago reads «%s», in short «%s»', (passed, long, short) => {
  expect([relativeTime(NOW - passed, NOW), shortRelativeTime(NOW - passed, NOW)]).toEqual([long, short]);
});

/*
 * Checks how the text behind a number is shortened when it repeats the unit or scale shown with
 * that number. The first table is about units, the second about scale words, where the size of the
 * value decides. The second runs fitToText and doubtfulScale on the same input, so that what is
 * shown and what is asked about agree.
 */
import { expect, test } from 'vitest';
import type { Semantic } from '../spec-fields.ts';
import { doubtfulScale, fitToText } from './fit-to-text.ts';

const money = (currency: string): Semantic => ({ t: 'money', currency });
const PIECES: Semantic = { t: 'count', unit: 'шт.' };
/**
 * A unit of one letter shows that a match must end at a word's end: "т" is not taken from
 * "товара".
 */
const TONNES: Semantic = { t: 'number', unit: 'т' };
const PERCENT: Semantic = { t: 'percent' };

// The full stop of "руб." goes with the unit before a small letter but stays before a capital,
// where it ends the sentence. Words that only begin like the unit, such as "рублёвых" or
// "USD-счёт", are left whole, and so is the sign of another currency.
test.each<[semantic: Semantic, after: string, fitted: string]>([
  [PERCENT, '\u00a0% от плана', ' от плана'],
  [PERCENT, '** % от плана', '** от плана'],
  [{ t: 'pp' }, ' п.п. за год', ' за год'],
  [money('RUB'), ' ₽ за год', ' за год'],
  [money('RUB'), '** ₽ за год', '** за год'],
  [money('RUB'), ' руб. за год', ' за год'],
  [money('RUB'), ' руб. Это рекорд', '. Это рекорд'],
  [money('RUB'), ' рублей, ', ', '],
  [money('RUB'), ' рублёвых счетов', ' рублёвых счетов'],
  [money('USD'), ' долларов США.', '.'],
  [money('USD'), ' долл. за тонну', ' за тонну'],
  [money('USD'), ' USD-счёт', ' USD-счёт'],
  [money('GBP'), ' фунта стерлингов', ''],
  [money('EUR'), ' $', ' $'],
  [money('CNY'), ' CNY в год', ' в год'],
  [{ t: 'money' }, ' ₽', ' ₽'],
  [PIECES, ' шт.', ''],
  [PIECES, ' шт за день', ' за день'],
  [PIECES, '. Всего', ' Всего'],
  [PIECES, '...', '...'],
  [PIECES, ' или больше', ' или больше'],
  [TONNES, ' т.', '.'],
  [TONNES, ' против плана', ' против плана'],
  [{ t: 'date', grain: 'year' }, ' %', ' %'],
])('a number as %j before «%s» leaves «%s»', (semantic, after, fitted) => {
  // The value 5 has no influence, since none of these texts begins with a scale word.
  expect(fitToText(5, semantic, after)).toEqual({ semantic, after: fitted });
});

// "заказов" names what is counted, so the unit gives way; "против" in the table above is on the
// list of words that don't, so there the unit stays.
test('a text that says itself what is counted takes the place of the unit', () => {
  expect(fitToText(5, PIECES, ' заказов')).toEqual({ semantic: { t: 'count' }, after: ' заказов' });
  expect(fitToText(5, TONNES, ' товара')).toEqual({ semantic: { t: 'number' }, after: ' товара' });
});

const MILLIONS: Semantic = { t: 'number', unit: 'млн ₽' };
const ORDERS: Semantic = { t: 'count', unit: 'заказ' };
const THOUSANDS: Semantic = { t: 'number', unit: 'тыс. руб.' };

// The limit is the step of the word, but at most a million. 12.3 before "млн" and 999 before
// "тысяч" are below it, so the word stays and is doubtful. -2345678 before "млрд" is above it by
// its absolute value, so the word goes. Units that hold a scale themselves are never doubtful.
test.each<[value: number, semantic: Semantic, after: string, shown: Semantic, fitted: string, doubtful: string | null]>(
  [
    [12_345_678, money('RUB'), ' млн ₽ за год', money('RUB'), ' за год', null],
    [2_345_678, money('RUB'), '** тыс. руб.', money('RUB'), '**.', null],
    [-2_345_678, money('RUB'), ' млрд рублей', money('RUB'), '', null],
    [12_345, { t: 'count' }, ' тыс. заказов', { t: 'count' }, ' заказов', null],
    [12_345, { t: 'count' }, ' тыс.шт за год', { t: 'count' }, ' шт за год', null],
    [12_345, { t: 'count' }, ' тыс. Это рекорд', { t: 'count' }, '. Это рекорд', null],
    [12.3, money('RUB'), ' млн ₽', { t: 'money' }, ' млн ₽', 'млн'],
    [999, ORDERS, ' тысяч заказов', { t: 'count' }, ' тысяч заказов', 'тысяч'],
    [12_345, THOUSANDS, ' тыс. руб. за год', THOUSANDS, ' за год', null],
    [1235, MILLIONS, ' против плана', MILLIONS, ' против плана', null],
    [1235, MILLIONS, ' рублей против плана', MILLIONS, ' против плана', null],
    [1235, { t: 'number', unit: '₽ млн' }, ' получено', { t: 'number', unit: '₽ млн' }, ' получено', null],
    [1235, MILLIONS, ' миллионов рублей', { t: 'number' }, ' миллионов рублей', null],
    [1235, THOUSANDS, ' млн руб. за год', THOUSANDS, ' за год', null],
    [1235, THOUSANDS, ' руб.', THOUSANDS, '', null],
    [12, { t: 'count', unit: 'тыс. чел.' }, ' человек в год', { t: 'count', unit: 'тыс. чел.' }, ' в год', null],
    [12, { t: 'percent' }, ' тысяч', { t: 'percent' }, ' тысяч', null],
  ],
)('%d as %j before «%s» is shown as %j, and «%s» is left', (value, semantic, after, shown, fitted, doubtful) => {
  expect(fitToText(value, semantic, after)).toEqual({ semantic: shown, after: fitted });
  expect(doubtfulScale(value, semantic, after)).toBe(doubtful);
});

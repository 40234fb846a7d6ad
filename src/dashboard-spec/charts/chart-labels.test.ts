/*
 * Pins down how label texts are read, with cases on both sides of each border: buckets, totals and
 * plans, classifier codes, categories with an order of their own, and dates. Where a list is
 * filtered, the accepted items stand first, so the expected result is the head of that list.
 */
import { expect, test } from 'vitest';
import { hasToken, isOtherBucket, isTotalLabel, PLAN_TOKENS } from './chart-labels.ts';
import { codeDepth, codeParent, isHierarchicalCode } from './label-codes.ts';
import { compareDates, isDateValue, looksOrdinal, sequenceRanks } from './label-order.ts';

test('what gathers the rest, a total and a plan are known by their words', () => {
  const labels = ['Прочее ', 'ДРУГИЕ', 'Прочее (12 категорий)', 'others: small', 'Прочие расходы', 'Прочее 5', null];
  // A bucket word may be followed by a bracket, a colon or a dash, but not by a bare word or
  // number.
  expect(labels.filter(isOtherBucket)).toEqual(labels.slice(0, 4));
  const totals = ['Итого', 'ИТОГО:', 'Всего.', 'Grand total', 'итого — регионы', 'Итоговый', 'Всего по плану'];
  expect(totals.filter(isTotalLabel)).toEqual(totals.slice(0, 5));
  const series = ['План продаж', 'plan_2024', 'Планировка'];
  expect(series.filter((title) => hasToken(title, PLAN_TOKENS))).toEqual(series.slice(0, 2));
});

// A total among the codes is accepted, a bucket for the rest is not.
test.each([
  [['1', '1.1', '1.2'], true],
  [['1.1.1', '1.1.2', '2', 'Итого'], true],
  [['1.1', '2.1', '3.1'], false],
  [['1', '2', '3.1'], false],
  [['1.1', '1.2', 'Прочее'], false],
  [['Отдел 1.', '1..2', '1..3'], false],
])('whether labels are the codes of one classifier: %j', (labels, are) => {
  expect(isHierarchicalCode(labels)).toBe(are);
});

test('a code knows its parent and its depth', () => {
  expect([' 01.11.12 ', 'A1.2', 7, 'Отдел продаж', 'а.б'].map(codeParent)).toEqual([
    '01.11',
    'A1',
    undefined,
    undefined,
    undefined,
  ]);
  expect(codeDepth(['1.2.3', 'нет', '1'])).toBe(3);
  // A label of a megabyte isn't climbed.
  expect(codeParent('1.'.repeat(500_000) + 1)).toBeUndefined();
});

test.each([
  [['янв', 'мар', 'май'], true],
  [['мар', 'янв'], false],
  [['до 10', '10–20', '1 000 - 2 000', '5 лет и старше', '65+'], true],
  [['до 10', '10-20', 'нет', 'да', 'может быть'], false],
  [[], false],
])('whether categories stand in an order of their own: %j', (labels, ordinal) => {
  expect(looksOrdinal(labels)).toBe(ordinal);
});

// Places follow the first appearance of each label, so a repeated one counts once. Times become
// minutes (9:30 is 570), and a unit after the upper bound serves a lower one without its own:
// 1,5–3 млн starts at 1 500 000. Two ranges open below have no order between them, so no places
// come back.
test.each([
  [
    ['Мар.', 'янв', 'Мар.'],
    [2, 0],
  ],
  [
    ['10:00', '9:30'],
    [600, 570],
  ],
  [
    ['1,5', 2, '-3'],
    [1.5, 2, -3],
  ],
  [
    ['до 10', 'от 10 до 20', '20+'],
    [Number.NEGATIVE_INFINITY, 10, 20],
  ],
  [
    ['500 тыс. – 1 млн', '1,5–3 млн', '10 000 и более'],
    [500_000, 1_500_000, 10_000],
  ],
  [['до 10', 'менее 5'], undefined],
  [['янв', '5'], undefined],
])('the places of labels: %j', (labels, ranks) => {
  const places = sequenceRanks(labels);
  expect(places && [...places.values()]).toEqual(ranks);
});

test('dates are years, months, days and quarters', () => {
  // The month isn't held to the calendar: 2024-13 passes, while a fifth quarter doesn't.
  const dates = [2024, '2024', ' 2024-13 ', '2024-1-5', '2024-Q2', '2024q4'];
  expect([...dates, 999, 2024.5, '2024-W05', '03.2024', '2024-Q5', null, ''].filter(isDateValue)).toEqual(dates);
  // The quarter comes out before its first month though it is given after it, so a stable sort
  // alone wouldn't pass.
  expect(['2024-04', '2024-Q2', '2023-12', 2024].toSorted(compareDates)).toEqual([
    '2023-12',
    2024,
    '2024-Q2',
    '2024-04',
  ]);
});

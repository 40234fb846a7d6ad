/*
 * Checks which values a cron field yields, how the expression is tidied, and what is refused. The
 * two kinds of refusal are told apart by a part of their reason.
 */
import { expect, test } from 'vitest';
import { parseCron } from './parse-cron.ts';

/**
 * Both ends are included: `range(0, 6)` has seven values.
 */
const range = (lowest: number, highest: number) =>
  Array.from({ length: highest - lowest + 1 }, (_, index) => lowest + index);

// Steps count from the lowest value of the field, so days by 15 give 1, 16 and 31. Weekday 7 is
// folded into 0.
test.each([
  ['1-10/3 * * * *', 'minutes', [1, 4, 7, 10]],
  ['01,5,58-59 * * * *', 'minutes', [1, 5, 58, 59]],
  ['* */9 * * *', 'hours', [0, 9, 18]],
  ['* * */15 * *', 'days', [1, 16, 31]],
  ['* * * 2-4 *', 'months', [2, 3, 4]],
  ['* * * * 7', 'weekdays', [0]],
  ['* * * * 5-7', 'weekdays', [0, 5, 6]],
  ['* * * * *', 'weekdays', range(0, 6)],
] as const)('%s has as its %s %j', (expression, field, values) => {
  const parsed = parseCron(expression);
  // Sorted as numbers, since the default sort would put 10 before 4. A refused expression gives
  // false here and fails the comparison.
  expect(parsed.ok && [...parsed.value[field]].sort((one, other) => one - other)).toEqual(values);
});

test('an expression is kept with single blanks, whatever stood between its fields', () => {
  expect(parseCron(' 0  9\t* * 1-5\n')).toMatchObject({ ok: true, value: { expression: '0 9 * * 1-5' } });
});

test.each(['', '* * * *', '* * * * * *'])('"%s" hasn\'t five fields', (expression) => {
  expect(parseCron(expression)).toMatchObject({ ok: false, reason: expect.stringContaining('exactly five fields') });
});

test.each([
  '*/0 * * * *',
  '*/ * * * *',
  '5/10 * * * *',
  '1,,2 * * * *',
  ',1 * * * *',
  '60 * * * *',
  '-1 * * * *',
  '* 22-2 * * *',
  '1-2-3 * * * *',
  '*/5/2 * * * *',
  '* * 0 * *',
  '* * * * MON',
  '* * * * 8',
])('"%s" has a field that is not valid', (expression) => {
  expect(parseCron(expression)).toMatchObject({ ok: false, reason: expect.stringContaining('not valid') });
});

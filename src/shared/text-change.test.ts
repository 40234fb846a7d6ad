/*
 * Applies every change back to the text it was made from, so both halves of the exchange are
 * checked together.
 */
import { expect, test } from 'vitest';
import { changeBetween, EMPTY_TEXT, withChange } from './text-change.ts';

/**
 * 19 UTF-16 units a line, 19,000 in all: enough for several steps of 4096 before the comparison
 * narrows down to single units.
 */
const LONG = 'Строка договора 😀\n'.repeat(1000);

// The two emoji share their first surrogate, so only the second is told, from 17 to 18.
test.each([
  ['typed at the end', LONG, `${LONG}x`, 1],
  ['typed at the start', LONG, `x${LONG}`, 1],
  ['repeated in the middle', LONG, LONG.slice(0, 9000) + LONG.slice(8990), 10],
  ['erased', LONG, LONG.slice(0, 5000) + LONG.slice(5001), 0],
  ['with another half of a letter', LONG, LONG.replace('😀', '😁'), 1],
  ['emptied', LONG, '', 0],
  ['unchanged', LONG, LONG, 0],
])('a text that was %s is told by what has changed', (_, before, after, told) => {
  const old = { name: 'old', text: before };
  const change = changeBetween(old, { name: 'new', text: after });
  expect(change.text).toHaveLength(told);
  expect(withChange(old, change)).toEqual({ name: 'new', text: after });
  // The name decides, even though the text is the same.
  expect(withChange({ name: 'other', text: before }, change)).toBeNull();
});

test('whoever knows none is told the whole', () => {
  const whole = { name: 'whole', text: LONG };
  expect(withChange({ name: 'other', text: 'abc' }, changeBetween(EMPTY_TEXT, whole))).toEqual(whole);
});

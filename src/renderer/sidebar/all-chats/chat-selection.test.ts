/*
 * Checks how ranges grow from the anchor, and what happens when it isn't in the list.
 */
import { expect, test } from 'vitest';
import { NO_SELECTION, type Selection, selectRange, toggleOne } from './chat-selection.ts';

const ORDER = ['a', 'b', 'c', 'd', 'e'];
/**
 * Sorted, because a set keeps the order in which ids were added.
 */
const chosen = ({ ids }: Selection) => [...ids].toSorted().join('');

test('a range goes from the chat that was switched by itself last', () => {
  const down = selectRange(toggleOne(NO_SELECTION, 'b'), ORDER, 'd');
  expect(chosen(down)).toBe('bcd');
  // The anchor is still b, so a and b join b, c, d.
  expect(chosen(selectRange(down, ORDER, 'a'))).toBe('abcd');
  expect(chosen(toggleOne(down, 'c'))).toBe('bd');
});

test('without a beginning that is shown one chat is chosen', () => {
  expect(chosen(selectRange(NO_SELECTION, ORDER, 'd'))).toBe('d');
  expect(chosen(selectRange(toggleOne(NO_SELECTION, 'a'), ['b', 'c', 'd'], 'd'))).toBe('ad');
});

/*
 * Checks that a formatted count is read back as the same number, and which texts mean nothing or
 * are refused.
 */
import { expect, test } from 'vitest';
import { parseTokenCount, tokens } from './token-count.ts';

test.each<[string, ReturnType<typeof parseTokenCount>]>([
  [tokens(1_128_000), 1_128_000],
  [' 128 000 ', 128_000],
  [' ', null],
  ...['0', '-5', '1.5', '12k', '9007199254740992'].map((text) => [text, 'invalid'] as [string, 'invalid']),
])('%j is read as %j', (text, count) => {
  expect(parseTokenCount(text)).toBe(count);
});

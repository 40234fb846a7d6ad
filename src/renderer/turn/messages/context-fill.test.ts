/*
 * Pins the numbers of context-fill.ts in tables: the level and percent of a window's fill, the
 * short labels of token counts, and which messages tell how much was used.
 */
import { expect, test } from 'vitest';
import { answerTokens, contextFill, lastAnswerTokens, tokensLabel } from './context-fill.ts';

// The warning starts at the smaller of 70% of the window and the compaction point less 10% of the
// window: with 128,000 and compaction at 96,000 that is min(89,600, 83,200). The level goes by the
// raw count, so 69,999 of 100,000 is normal although it rounds to 70%.
test.each([
  [{ contextWindow: 128_000 }, 83_199, 'normal', 65],
  [{ contextWindow: 128_000 }, 83_200, 'warning', 65],
  [{ contextWindow: 128_000 }, 96_000, 'full', 75],
  [{ contextWindow: 200_000, maxOutputTokens: 64_000 }, 140_000, 'warning', 70],
  [{ contextWindow: 200_000, maxOutputTokens: 64_000 }, 168_000, 'full', 84],
  [{ contextWindow: 100_000, maxOutputTokens: 8000 }, 69_999, 'normal', 70],
  [{ contextWindow: 1000 }, 650, 'warning', 65],
  [{ contextWindow: 1000 }, 1500, 'full', 150],
])('%j with %i tokens is %s', (model, used, level, percent) => {
  expect(contextFill(model, used)).toMatchObject({ level, percent, share: Math.min(1, used / model.contextWindow) });
});

test('a model without a window has no fill', () => {
  expect(contextFill({}, 100)).toBeNull();
});

// 99,950 rounds up to 100 thousands and stays in k, while 999,500 would round to 1000 thousands
// and so moves on to 1M.
test.each([
  [950.4, '950'],
  [1049, '1k'],
  [1050, '1.1k'],
  [99_949, '99.9k'],
  [99_950, '100k'],
  [999_499, '999k'],
  [999_500, '1M'],
  [1_234_567, '1.2M'],
  [12_500_000, '12.5M'],
])('%d tokens are shown as %s', (value, label) => {
  expect(tokensLabel(value)).toBe(label);
});

// A total of 0 falls back to the sum 3 + 2 + 4, in which NaN counts as 0.
test.each([
  [{ tokens: { total: 5, input: 9 } }, 5],
  [{ tokens: { total: 0, input: 3, output: 2, cache: { read: 4, write: Number.NaN } } }, 9],
  [{ tokens: { input: 0 } }, null],
  [{ tokens: { total: 5 }, summary: true }, null],
  [{ tokens: { total: 5 }, role: 'user' }, null],
  [{}, null],
])('a message with %j counts %j', (info, used) => {
  expect(answerTokens({ role: 'assistant', ...info })).toBe(used);
});

test('the last answer that told its size counts', () => {
  const answer = (custom: object) => ({ role: 'assistant', content: [], metadata: { custom } }) as const;
  expect(lastAnswerTokens([answer({ usedTokens: 1 }), answer({ usedTokens: 2 }), answer({})])).toBe(2);
  expect(lastAnswerTokens([])).toBe(0);
});

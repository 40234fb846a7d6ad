/*
 * Pins thinkingVerb to exact words for two seeds, and checks that it neither repeats itself nor
 * runs long.
 */
import { expect, test } from 'vitest';
import { thinkingVerb } from './thinking-verb.ts';

test('the word for thinking changes every 8 seconds, and each answer has its own order', () => {
  const verbs = (seed: string) => [0, 7999, 8000, 16_000, 24_000, 32_000].map((elapsed) => thinkingVerb(seed, elapsed));
  expect(verbs('')).toEqual(['Думаю…', 'Думаю…', 'Изучаю…', 'Разбираюсь…', 'Изучаю…', 'Размышляю…']);
  // The first two are left out because every seed starts with «Думаю…».
  expect(verbs('1700000000000').slice(2)).toEqual(['Взвешиваю…', 'Собираю мысли…', 'Прикидываю…', 'Разбираюсь…']);
});

test('no word follows itself, and a clock that is wrong by years costs nothing', () => {
  const verbs = Array.from({ length: 500 }, (_, interval) => thinkingVerb('seed', interval * 8000));
  expect(verbs.filter((verb, index) => verb === verbs[index + 1])).toEqual([]);
  const start = performance.now();
  // Decades of elapsed time are cut to 10,800 intervals before the loop starts.
  thinkingVerb('seed', Date.now());
  expect(performance.now() - start).toBeLessThan(200);
});

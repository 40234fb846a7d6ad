/*
 * Checks how a copied chat is titled: numbering goes on from the highest taken number of the same
 * base, and a title without the engine's suffix gives null.
 */
import { expect, test } from 'vitest';
import { branchTitle } from './session-titles.ts';

test.each([
  ['Отчёт (fork #1)', [], 'Отчёт (ветка #1)'],
  ['Отчёт (fork #3)', [], 'Отчёт (ветка #3)'],
  [
    'Отчёт (fork #1) ',
    ['Отчёт', 'Отчёт (ветка #4)', 'Отчёт за май (ветка #9)', 'Отчёт (ветка #7) 2'],
    'Отчёт (ветка #5)',
  ],
  ['Отчёт (ветка #2) (fork #1)', [], 'Отчёт (ветка #3)'],
  ['Отчёт (ветка #2) (fork #1)', ['Отчёт (ветка #4)'], 'Отчёт (ветка #5)'],
  ['Отчёт', ['Отчёт (ветка #1)'], null],
])('%s, with %j taken, is called %s', (engineTitle, taken, title) => {
  expect(branchTitle(engineTitle, taken)).toBe(title);
});

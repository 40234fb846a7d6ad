/*
 * Checks the pure helpers behind the title search with literal inputs: matching by words, trimming
 * a text for the server, capping matches and merging two lists.
 */
import { expect, test } from 'vitest';
import { firstMatches, mergeTitleMatches, serverQuery, titleMatcher } from './title-search.ts';

test.each([
  ['январь отчёт', 'Отчёт за январь', true],
  ['янв отч', 'Отчёт за январь', true],
  ['ЁЛКА', 'Елка на работе', true],
  ['елка', 'Ёлка', true],
  ['отчёт март', 'Отчёт за январь', false],
  ['  ', 'Отчёт за январь', false],
])('“%s” finds “%s”: %s', (query, title, found) => {
  expect(titleMatcher(query)(title)).toBe(found);
});

// The emoji takes two UTF-16 units, so a cut at 200 keeps half of it, which is dropped to leave
// 199. In the last case the leading space counts towards the 7 before trimming.
test('the server is asked for what it takes of a long text', () => {
  expect(serverQuery('я'.repeat(250), 200)).toBe('я'.repeat(200));
  expect(serverQuery(`${'я'.repeat(199)}😀`, 200)).toBe('я'.repeat(199));
  expect(serverQuery(` ${'я'.repeat(5)} и ещё`, 7)).toBe('я'.repeat(5));
});

test('what is known already stands first, and once', () => {
  const rows = (...ids: string[]) => ids.map((id) => ({ id }));
  expect(mergeTitleMatches(rows('b', 'a'), rows('c', 'a', 'd'))).toEqual(rows('b', 'a', 'c', 'd'));
  expect(firstMatches([1, 2, 3, 4, 5, 6], (number) => number % 2 === 0, 2)).toEqual([2, 4]);
});

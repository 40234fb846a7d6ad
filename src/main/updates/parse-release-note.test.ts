/*
 * Parses whole note texts and compares the complete result. One note gathers the variations that
 * are tolerated, and each row of the table must come back as null.
 */
import { expect, test } from 'vitest';
import { parseReleaseNote } from './parse-release-note.ts';

test('groups come in their fixed order, each once, with all their items', () => {
  // CRLF endings, trailing spaces, a blank line within a list and a repeated heading are all
  // accepted, while a heading without items leaves no group.
  const text = [
    '# 1.2.0  ',
    '2024-02-29',
    '',
    '## Улучшено',
    '- Быстрее',
    '## Новое',
    '- Печать ',
    '',
    '- Поиск',
    '## Исправлено',
    '## Улучшено',
    '- Тише',
  ].join('\r\n');
  expect(parseReleaseNote(text)).toEqual({
    version: '1.2.0',
    date: '2024-02-29',
    groups: [
      { kind: 'new', items: ['Печать', 'Поиск'] },
      { kind: 'improved', items: ['Быстрее', 'Тише'] },
    ],
  });
});

test.each([
  ['no version', '1.2.0\n2026-01-01\n## Новое\n- a'],
  ['a trial version', '# 1.2.0-rc.1\n2026-01-01\n## Новое\n- a'],
  ['no date', '# 1.2.0'],
  ['a day that never was', '# 1.2.0\n2025-02-29\n## Новое\n- a'],
  ['no items', '# 1.2.0\n2026-01-01\n## Новое'],
  ['another heading', '# 1.2.0\n2026-01-01\n## Новинки\n- a'],
  ['an item without a heading', '# 1.2.0\n2026-01-01\n- a'],
  ['other text', '# 1.2.0\n2026-01-01\n## Новое\n* a'],
])('a note with %s is refused', (_, text) => {
  expect(parseReleaseNote(text)).toBeNull();
});

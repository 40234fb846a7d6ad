import { expect, test } from 'vitest';
import { safeFileName } from './safe-file-name.ts';

const family = '👨‍👩‍👧‍👦';

test.each([
  ['Отчёт: план/факт?', 'Отчёт план факт.md'],
  ['', 'Чат.md'],
  [' . .. ', 'Чат.md'],
  ['a\u202e\u200b\tb\u0000\n  c...', 'a b c.md'],
  ['con', '_con.md'],
  ['Com¹ .txt', '_Com¹ .txt.md'],
  ['console', 'console.md'],
  ['я'.repeat(150), `${'я'.repeat(100)}.md`],
  [`${'a'.repeat(199)} b`, `${'a'.repeat(199)}.md`],
  [family.repeat(20), `${family.repeat(8)}.md`],
  [`${'a'.repeat(190)}${family}b`, `${'a'.repeat(190)}.md`],
])('a chat called %j is saved as %j', (title, name) => {
  expect(safeFileName(title, '.md', 'Чат')).toBe(name);
});

test.each(['. ', '\u0300', family, '\u200b'])('a long run of %j takes no longer than other text', (run) => {
  const start = Date.now();
  safeFileName(`a${run.repeat(50_000)}b`, '.md', 'Чат');
  expect(Date.now() - start).toBeLessThan(1000);
});

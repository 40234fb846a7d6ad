import { expect, test } from 'vitest';
import { pluralRu } from './plural-ru.ts';

test.each([
  ['навык', [1, 21, 101, 1001]],
  ['навыка', [2, 3, 4, 22, 104]],
  ['навыков', [0, 5, 9, 10, 11, 12, 13, 14, 19, 20, 25, 111, 112, 114]],
])('%s', (form, counts) => {
  for (const count of counts) expect([count, pluralRu(count, ['навык', 'навыка', 'навыков'])]).toEqual([count, form]);
});

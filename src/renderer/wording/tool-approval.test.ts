import { expect, test } from 'vitest';
import { confirmWords, tallyWords, wouldChange } from './tool-approval.ts';

test('what a service no longer offers can’t be approved, only given up', () => {
  const tool = { id: 'a', approved: false, missingSince: null, groupConfirmed: true };
  const tools = [tool, { ...tool, id: 'b', missingSince: '2026-01-01' }, { ...tool, id: 'c', approved: true }];
  const gone = { ...tool, id: 'd', approved: true, missingSince: '2026-01-01' };
  const picked = new Set(['a', 'b', 'c', 'd']);
  expect(wouldChange([...tools, gone], picked, true).map(({ id }) => id)).toEqual(['a']);
  expect(wouldChange([...tools, gone], picked, false).map(({ id }) => id)).toEqual(['c', 'd']);
  expect(tallyWords(tools)).toBe('Одобрен 1 из 3');
  expect([confirmWords(21, true), confirmWords(21, false)]).toEqual([
    'Одобрить 21 инструмент?',
    'Снять одобрение с 21 инструмента?',
  ]);
});

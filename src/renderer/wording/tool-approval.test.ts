/*
 * Checks which picked tools an approval or its withdrawal touches, and how the counts and failures
 * of a run are worded. The numbers are chosen for Russian plurals as well: 21 takes the singular
 * form.
 */
import { expect, test } from 'vitest';
import { applyWords, confirmWords, failuresInShort, tallyWords, wouldChange } from './tool-approval.ts';

test('what a service no longer offers can’t be approved, only given up', () => {
  const tool = { id: 'a', approved: false, missingSince: null, groupConfirmed: true };
  const tools = [tool, { ...tool, id: 'b', missingSince: '2026-01-01' }, { ...tool, id: 'c', approved: true }];
  // Approved and gone: it can't be approved again, but its approval can still be taken back. Tool
  // b, gone and never approved, changes in neither direction.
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

// The rows cover a run that partly failed, one that went through, one where all failed and one
// where nothing was tried. Where nothing was done, the sentence about the chat's delay is absent.
test.each([
  [
    true,
    2,
    ['send'],
    'Одобрено 2 инструмента. В чате изменения появятся в течение нескольких секунд. Не вышло с send: нет',
  ],
  [false, 1, [], 'Одобрение снято с 1 инструмента. В чате изменения появятся в течение нескольких секунд'],
  [true, 0, ['send', 'find'], 'Не вышло с send: нет; Не вышло с find: нет'],
  [true, 0, [], null],
])('what came of a run is told with each failure (%s, %d, %j)', (approve, done, failed, words) => {
  expect(applyWords({ done, failures: failed.map((name) => ({ name, message: 'нет' })) }, approve)).toBe(words);
});

test('of many failures a toast tells the first few', () => {
  const failures = ['a', 'b', 'c', 'd', 'e'].map((name) => ({ name, message: 'нет' }));
  expect(failuresInShort({ done: 1, failures })).toBe(
    'Не вышло с a: нет; Не вышло с b: нет; Не вышло с c: нет; и ещё с 2',
  );
  expect(failuresInShort({ done: 1, failures: [] })).toBeNull();
});

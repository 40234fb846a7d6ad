/*
 * Checks how the history of a subtask's session is read into a run, and how that run is told in
 * one line. The helpers build raw history entries, so the conversion to thread messages is tested
 * along with the view.
 */
import { expect, test } from 'vitest';
import { subtaskLine, subtaskRun } from './subtask-run.ts';

const read = (callID: string, status: string) => ({
  type: 'tool',
  tool: 'read',
  callID,
  state: { status, output: '' },
});
const answer = (id: string, time: object, ...parts: object[]) => ({ info: { id, role: 'assistant', time }, parts });
const asked = { info: { role: 'user' }, parts: [{ type: 'text', text: 'Найди' }] };
const waiting = { type: 'tool', tool: 'read', callID: 'b', state: { status: 'running' } };

// Settled takes both: the session no longer runs, and its last answer has a finish. The third case
// has the first without the second.
test.each([
  ['at work', true, {}, waiting, { view: { state: 'running' }, count: 2, settled: false }],
  ['done', false, { completed: 5 }, read('b', 'completed'), { view: { state: 'done' }, count: 2, settled: true }],
  ['over, but not written down yet', false, {}, read('b', 'completed'), { count: 2, settled: false }],
])('a subtask that is %s', (_, running, time, last, run) => {
  // The text between the two reads is a remark, so the count stays at 2.
  const entries = [
    asked,
    answer('1', { completed: 3 }, read('a', 'completed'), { type: 'text', text: 'Ищу' }),
    answer('2', time, last),
  ];
  expect(subtaskRun(entries, running)).toMatchObject(run);
});

test('a subtask is told in one line, as far as it is known', () => {
  const [step] = subtaskRun([asked, answer('1', {}, read('a', 'completed'))], false).view.steps;
  if (!step) throw new Error('There is no step');
  // 65 000 ms are 1 min 5 s. Without a count and a subtask, their separators go too.
  const subtask = { ...step, label: 'Искал', subtask: { session: null, durationMs: 65_000 } };
  expect([subtaskLine(subtask, 3), subtaskLine({ ...subtask, subtask: null })]).toEqual([
    'Искал · 3 шага · 1 мин 5 с',
    'Искал',
  ]);
});

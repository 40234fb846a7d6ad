/*
 * Checks how a chat's stored history is turned into what its view opens with. One test runs
 * openedMessages on a history in which nothing is being written, and reads the status of each
 * message shown. The other gives splitHistory the same kinds of history under the three states of
 * the engine and compares where the cut falls.
 */
import { expect, test } from 'vitest';
import type { EngineMessage } from '../../../../shared/engine-session.ts';
import { openedMessages, splitHistory } from './read-chat.ts';

test.each([
  ['an answer that was cut off with the engine', {}, { error: expect.stringContaining('остановился посреди ответа') }],
  ['a whole answer', { completed: 2 }, undefined],
])('%s is shown as what it is', (_, time, status) => {
  const settled = [
    { info: { id: 'q', role: 'user' }, parts: [{ type: 'text', text: 'Расскажи' }] },
    { info: { id: 'a', role: 'assistant', time: { created: 1, ...time } }, parts: [{ type: 'text', text: 'Жил-был' }] },
  ];
  // With no unfinished part and no message on its way, the statuses rest on the history alone: an
  // answer without a completion time counts as cut off.
  const { initial } = openedMessages({ sessionID: 's', directory: '/' }, { settled, unfinished: null }, null);
  const shown = initial.map((message) => message.status);
  expect(shown).toEqual([undefined, status && expect.objectContaining(status)]);
  // A history that ends in a question gains a cancelled assistant message after it.
  const unanswered = openedMessages(
    { sessionID: 's', directory: '/' },
    { settled: settled.slice(0, 1), unfinished: null },
    null,
  );
  expect(unanswered.initial.at(-1)).toMatchObject({ role: 'assistant', status: { reason: 'cancelled' } });
});

const question = (id: string): EngineMessage => ({ info: { id, role: 'user' }, parts: [{ type: 'text', text: id }] });
const answer = (id: string, completed?: number): EngineMessage => ({
  info: { id, role: 'assistant', time: { created: 1, ...(completed && { completed }) } },
  parts: [],
});
const EARLIER = [question('q1'), answer('a1', 2)];

test.each([
  ['at work', 'before the first step', [question('q2')], true, 0],
  ['at work', 'between two steps', [question('q2'), answer('a2', 2)], true, 1],
  ['at work', 'in the middle of a step', [question('q2'), answer('a2', 2), answer('a3')], true, 2],
  ['idle', 'after a turn that was cut off', [question('q2'), answer('a2')], false, null],
  ['silent', 'in the middle of a step', [question('q2'), answer('a2')], null, 1],
  ['silent', 'after the last step', [question('q2'), answer('a2', 2)], null, null],
] as const)(
  'of a chat whose engine is %s %s, the right part is still being written',
  (_, __, last, answering, unfinished) => {
    const history = [...EARLIER, ...last];
    const split = splitHistory(history, answering);
    // Zero and null differ here: zero is an answer under way with no step yet, null is no answer
    // being written.
    expect(split.unfinished?.length ?? null).toBe(unfinished);
    // The cut may neither drop nor reorder a message.
    expect([...split.settled, ...(split.unfinished ?? [])]).toEqual(history);
  },
);

/*
 * Splits a history made of one finished turn and a varying last turn, for an engine that is busy,
 * idle or silent about its status, and checks how many entries belong to the unfinished answer.
 */
import { expect, test } from 'vitest';
import type { EngineMessage } from '../../../../shared/chat-session.ts';
import { splitHistory } from './read-chat-history.ts';

const question = (id: string): EngineMessage => ({ info: { id, role: 'user' }, parts: [{ type: 'text', text: id }] });
const answer = (id: string, completed?: number): EngineMessage => ({
  info: { id, role: 'assistant', time: { created: 1, ...(completed && { completed }) } },
  parts: [],
});
const EARLIER = [question('q1'), answer('a1', 2)];

// In the last column 0 and null differ: 0 is an answer that has no entries yet, null means that
// none is being written.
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
    expect(split.unfinished?.length ?? null).toBe(unfinished);
    // Joined again, both parts give the history in its order, so no entry is lost or doubled.
    expect([...split.settled, ...(split.unfinished ?? [])]).toEqual(history);
  },
);

/*
 * Checks the status that an answer gets when its chat opens with nothing being written: without a
 * completion time it counts as cancelled, with one it has no status, and the question before it
 * never has one.
 */
import { expect, test } from 'vitest';
import { openedMessages } from './opened-messages.ts';

test.each([
  ['an answer that was cut off with the engine', {}, { type: 'incomplete', reason: 'cancelled' }],
  ['a whole answer', { completed: 2 }, undefined],
])('%s is shown as what it is', (_, time, status) => {
  const settled = [
    { info: { id: 'q', role: 'user' }, parts: [{ type: 'text', text: 'Расскажи' }] },
    { info: { id: 'a', role: 'assistant', time: { created: 1, ...time } }, parts: [{ type: 'text', text: 'Жил-был' }] },
  ];
  const { initial } = openedMessages({ sessionID: 's', directory: '/' }, { settled, unfinished: null }, null);
  expect(initial.map((message) => message.status)).toEqual([undefined, status]);
});

import { expect, test } from 'vitest';
import { planFork } from './plan-fork.ts';

const QUESTION = { role: 'user' } as const;
const ANSWER = { role: 'assistant' } as const;
const REFUSED = { role: 'user', undelivered: true } as const;

const ENGINE = [
  { id: 'q1', role: 'user' },
  { id: 'a1', role: 'assistant' },
  { id: 'summing up', role: 'engine' },
  { id: 'q2', role: 'user' },
  { id: 'a2', role: 'assistant' },
];

const WHOLE_CHAT = {};

test.each([
  ['the first question', 0, { messageID: 'q1' }],
  ['its answer', 1, { messageID: 'q2' }],
  ['a refused message', 2, { messageID: 'q2' }],
  ['the answer that tells of the refusal', 3, { messageID: 'q2' }],
  ['the second question', 4, { messageID: 'q2' }],
  ['the last answer', 5, WHOLE_CHAT],
  ['a refused message at the end', 6, WHOLE_CHAT],
  ['nothing', 8, null],
])('a branch at %s', (_, index, plan) => {
  const messages = [QUESTION, ANSWER, REFUSED, ANSWER, QUESTION, ANSWER, REFUSED, ANSWER];
  expect(planFork({ index, messages }, ENGINE)).toEqual(plan);
});

test('after an edit that took nothing back, the last answer still ends a branch of all', () => {
  const messages = [REFUSED, ANSWER, QUESTION, ANSWER];
  expect(planFork({ index: 3, messages }, ENGINE)).toEqual(WHOLE_CHAT);
});

test('there is no branch at a question that is still on its way, nor at its answer', () => {
  const messages = [QUESTION, ANSWER, QUESTION, ANSWER, QUESTION, ANSWER];
  expect(planFork({ index: 4, messages }, ENGINE)).toBeNull();
  expect(planFork({ index: 5, messages }, ENGINE)).toBeNull();
});

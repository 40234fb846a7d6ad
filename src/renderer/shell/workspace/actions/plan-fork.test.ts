/*
 * Checks where `planFork` cuts the engine's history for a message picked in the feed. The feed can
 * show refused or unsent messages that the history lacks, so positions in the two don't match.
 * Each case runs against a history that carries the feed's message ids and one without them, and
 * both must give the same plan.
 */
import { expect, test } from 'vitest';
import { MESSAGE_ID_MARK } from '../../../../shared/message-marks.ts';
import { historyToThreadMessages } from '../../../turn/messages/history-to-messages.ts';
import { planFork } from './plan-fork.ts';

const QUESTION = { role: 'user' } as const;
const ANSWER = { role: 'assistant' } as const;
const REFUSED = { role: 'user', undelivered: true } as const;

const entry = (id: string, role: string, more: object = {}) => ({
  info: { id, role, time: { created: 1, completed: 2 } },
  parts: [{ type: 'text', text: id, ...more }],
});
/**
 * Two questions with their answers, and between them a `user` entry that nobody asked: a plan that
 * took it for a question would cut in the wrong place.
 */
const history = (mark: (question: number) => object) =>
  historyToThreadMessages([
    entry('q1', 'user', mark(0)),
    entry('a1', 'assistant'),
    { info: { id: 'summing up', role: 'user' }, parts: [{ type: 'compaction' }] },
    entry('q2', 'user', mark(1)),
    entry('a2', 'assistant'),
  ]);

type Shown = typeof QUESTION | typeof ANSWER | typeof REFUSED;
/** With an engine that keeps the ids of messages, and one that loses them. */
function plans(index: number, shown: readonly Shown[]) {
  const messages = shown.map((message, place) => ({ id: String(place), ...message }));
  // Refused messages never reached the history, so they are skipped in pairing. In the table
  // below, places 0 and 4 remain, and `q1` is marked "0" and `q2` "4".
  const delivered = messages.filter(({ role }, place) => role === 'user' && shown[place] !== REFUSED);
  const marked = history((question) => ({ metadata: { [MESSAGE_ID_MARK]: delivered[question]?.id } }));
  return [marked, history(() => ({}))].map((known) => planFork({ index, messages }, known));
}

/**
 * No `messageID` means no cut. Where there is one, it names the first message left out: a branch
 * at the first answer gives `q2`.
 */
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
  // Eight messages, so index 8 in the table points past the end and gives no plan.
  const messages = [QUESTION, ANSWER, REFUSED, ANSWER, QUESTION, ANSWER, REFUSED, ANSWER];
  expect(plans(index, messages)).toEqual([plan, plan]);
});

test('after an edit that took nothing back, the last answer still ends a branch of all', () => {
  // Only place 2 was delivered, yet the history holds two questions: it knows more than the feed
  // shows.
  const messages = [REFUSED, ANSWER, QUESTION, ANSWER];
  expect(plans(3, messages)).toEqual([WHOLE_CHAT, WHOLE_CHAT]);
});

test('there is no branch at a question that is still on its way, nor at its answer', () => {
  // Three questions are shown and the history has two, so the third, at place 4, has nothing there
  // to cut at.
  const messages = [QUESTION, ANSWER, QUESTION, ANSWER, QUESTION, ANSWER];
  expect(plans(4, messages)).toEqual([null, null]);
  expect(plans(5, messages)).toEqual([null, null]);
});

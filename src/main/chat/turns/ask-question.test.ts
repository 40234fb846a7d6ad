/*
 * Checks how askQuestion settles a question whose request was lost: it counts as asked if the
 * engine's history shows it after the next start. Fake engines fail the POST with a fault, and one
 * of them later answers other requests with a history.
 */
import { expect, test } from 'vitest';
import { MESSAGE_ID_MARK, NOTE_KIND_MARK } from '../../../shared/message-marks.ts';
import { type EngineRequests, requestsThrough } from '../engine-requests.ts';
import { askQuestion } from './ask-question.ts';

const session = { sessionID: 'chat', directory: '/chat' };
const marked = (mark: string, value: string) => ({ type: 'text', text: 'Да', metadata: { [mark]: value } });
const question = {
  method: 'POST',
  path: '/session/chat/prompt_async',
  body: { parts: [marked(MESSAGE_ID_MARK, 'asked')] },
} as const;

/**
 * A minute ahead, so that a message with this time can't be older than the question.
 */
const LATER = Date.now() + 60_000;

/** An engine that dies over the question, and is back after a moment with this history. */
function dyingEngine(created: number, parts: readonly object[]): EngineRequests {
  // One request finds the engine not running before the history can be read, so giving up after a
  // single look would fail the test.
  let refusals = 1;
  return requestsThrough(async ({ method }) => {
    if (method === 'POST') return { ok: false, reason: 'Lost', cause: 'fault' };
    refusals -= 1;
    if (refusals >= 0) return { ok: false, reason: 'Not running', cause: 'not-ready' };
    const body = [{ info: { role: 'user', time: { created } }, parts }];
    return { ok: true, value: { status: 200, body } };
  });
}

// A recent message without a mark is accepted as the question. Another message's id or a note's
// mark rules it out, and so does an old time, even with the right id.
test.each([
  ['is there', LATER, question.body.parts, true],
  ['is there without its mark', LATER, [{ type: 'text', text: 'Да' }], true],
  ['is not there, but an older one', 1000, question.body.parts, false],
  ['is not there, but another one', LATER, [marked(MESSAGE_ID_MARK, 'other')], false],
  ['is not there, but a note', LATER, [marked(NOTE_KIND_MARK, 'task-fired')], false],
])('a question that the engine died over %s after its next start', async (_, created, parts, isThere) => {
  expect((await askQuestion(dyingEngine(created, parts), session, question)).ok).toBe(isThere);
});

test('whoever stops a question waits for no engine to come back', async () => {
  const requests = requestsThrough(async () => ({ ok: false, reason: 'Lost', cause: 'fault' }));
  // The signal is aborted beforehand, so the loss is reported at once; this engine never comes
  // back, and waiting for it would lead nowhere.
  expect(await askQuestion(requests, session, question, AbortSignal.abort())).toEqual({ ok: false, reason: 'Lost' });
});

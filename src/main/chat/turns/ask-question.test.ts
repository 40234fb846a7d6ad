import { expect, test } from 'vitest';
import { type EngineRequests, requestsThrough } from '../engine-requests.ts';
import { askQuestion } from './ask-question.ts';

const session = { sessionID: 'chat', directory: '/chat' };
const question = { method: 'POST', path: '/session/chat/prompt_async' } as const;

/** An engine that dies over the question, and is back after a moment with this history. */
function dyingEngine(times: readonly number[]): EngineRequests {
  let refusals = 1;
  return requestsThrough(async ({ method }) => {
    if (method === 'POST') return { ok: false, reason: 'Lost', cause: 'fault' };
    refusals -= 1;
    if (refusals >= 0) return { ok: false, reason: 'Not running', cause: 'not-ready' };
    const body = times.map((created) => ({ info: { role: 'user', time: { created } }, parts: [] }));
    return { ok: true, value: { status: 200, body } };
  });
}

test.each([
  ['is there', Date.now() + 60_000, { ok: true, value: null }],
  ['is not there, but an older one', 1000, { ok: false, reason: 'Lost' }],
])('a question that the engine died over %s after its next start', async (_, created, outcome) => {
  expect(await askQuestion(dyingEngine([created]), session, question)).toEqual(outcome);
});

test('whoever stops a question waits for no engine to come back', async () => {
  const requests = requestsThrough(async () => ({ ok: false, reason: 'Lost', cause: 'fault' }));
  expect(await askQuestion(requests, session, question, AbortSignal.abort())).toEqual({ ok: false, reason: 'Lost' });
});

/*
 * Runs the loader of messages against a fake engine whose calls succeed with a chosen body, so
 * that the shape of the body alone decides between an empty chat and a refusal.
 */
import { expect, test } from 'vitest';
import { success } from '../../../shared/result.ts';
import type { EngineRequests } from '../engine-requests.ts';
import { createMessageHistory } from './message-history.ts';

test('an answer that is no list of messages is not taken for a chat without any', async () => {
  const answering = (body: unknown): EngineRequests => ({
    send: async () => success({ status: 200, body }),
    ask: async () => success(body),
  });
  const chat = { sessionID: 'chat', directory: '/chats/one' };
  expect(await createMessageHistory(answering([]))(chat)).toEqual(success([]));
  expect(await createMessageHistory(answering(null))(chat)).toMatchObject({ ok: false });
});

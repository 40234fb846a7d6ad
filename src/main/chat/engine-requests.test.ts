import { expect, test } from 'vitest';
import { success } from '../../shared/result.ts';
import { createMessageLoader, type EngineRequests } from './engine-requests.ts';

test('an answer that is no list of messages is not taken for a chat without any', async () => {
  const answering = (body: unknown): EngineRequests => ({
    send: async () => success({ status: 200, body }),
    ask: async () => success(body),
  });
  const chat = { sessionID: 'chat', directory: '/chats/one' };
  expect(await createMessageLoader(answering([]))(chat)).toEqual(success([]));
  expect(await createMessageLoader(answering(null))(chat)).toMatchObject({ ok: false });
});

/*
 * Checks two ways in which answers of the engine are read: a body that isn't a list of messages,
 * and a server error while the disk is full.
 */
import { expect, test } from 'vitest';
import { success } from '../../shared/result.ts';
import type { EngineClient } from '../engine/connection/engine-client.ts';
import { createTestLog } from '../server/test-log.ts';
import { createEngineRequests, createMessageLoader, type EngineRequests } from './engine-requests.ts';

test('an answer that is no list of messages is not taken for a chat without any', async () => {
  // Gives the same body through both ways of asking.
  const answering = (body: unknown): EngineRequests => ({
    send: async () => success({ status: 200, body }),
    ask: async () => success(body),
  });
  const chat = { sessionID: 'chat', directory: '/chats/one' };
  expect(await createMessageLoader(answering([]))(chat)).toEqual(success([]));
  // An empty list is a valid chat without messages, while null has to be refused.
  expect(await createMessageLoader(answering(null))(chat)).toMatchObject({ ok: false });
});

// Linux tells of no free space there.
test.runIf(process.platform === 'linux')(
  'an engine that fails for lack of space says what to do about it',
  async () => {
    const request = async () => ({ status: 500, body: {} });
    const engine = { client: () => ({ request }) as Partial<EngineClient> as EngineClient };
    // Free space there comes to 0 bytes, below the 262144 needed, so the 500 is read as 507 and
    // gives the disk text.
    const { ask } = createEngineRequests({ engine, chatsRoot: '/proc', logger: createTestLog().logger });
    expect(await ask('the prompt', { method: 'POST', path: '/session' })).toEqual({
      ok: false,
      reason: 'На диске закончилось место. Освободите его и попробуйте ещё раз.',
    });
  },
);

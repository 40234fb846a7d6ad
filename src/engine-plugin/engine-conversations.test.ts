/*
 * Checks how chatOf climbs from a subtask to its chat, and the error for each way in which that
 * fails.
 */
import { expect, it } from 'vitest';
import { type Conversation, chatOf } from './engine-conversations.ts';
import { testHost } from './test-host.ts';

const { signal } = new AbortController();

it('finds the chat through seven levels of subtasks, and no further', async () => {
  // A conversation that names itself as parent ends the climb instead of going round until the
  // limit.
  const conversations: Record<string, Conversation> = { own: { parentID: 'own' } };
  for (let level = 1; level <= 8; level += 1)
    conversations[`${level}`] = { parentID: level === 1 ? 'chat' : `${level - 1}` };
  const { host } = await testHost({ conversations });
  // Eight reads are allowed, and the chat's own is the eighth; from "8" it would be the ninth.
  expect(await chatOf(host.client, '7', signal)).toBe('chat');
  expect(await chatOf(host.client, 'own', signal)).toBe('own');
  await expect(chatOf(host.client, '8', signal)).rejects.toThrow('subtasks nest too deep');
  await expect(chatOf(host.client, 'lost', signal)).rejects.toThrow(
    'could not find the chat this session belongs to; try again',
  );
  await expect(chatOf(host.client, '7', AbortSignal.abort(new Error('stopped')))).rejects.toThrow('stopped');
});

/*
 * Checks how a preset's chats are found and how a chat's preset is told, from three sources: the
 * starts noted in this page, the server's lists and the stored sessions. The starts are module
 * state that both tests share, while each test has its own cache.
 */
import { QueryClient } from '@tanstack/react-query';
import { expect, test } from 'vitest';
import { refusal, success } from '../../../shared/result.ts';
import { main } from '../../testing/fake-bridge.ts';
import { session, thread } from '../../testing/sample-chats.ts';
import { LOCAL_SESSIONS_KEY } from './local-sessions.ts';
import { forgetPresetChat, hasPresetChats, rememberPresetChat, threadPreset } from './preset-chats.ts';

test('a preset has the chats that were started from it here, and those that the server knows of', async () => {
  const page = { next_cursor: null, onServer: [], deleting: [], parked: [], waiting: [] };
  const cache = new QueryClient();
  cache.setQueryData(LOCAL_SESSIONS_KEY, [session('mine')]);
  // A refused request counts as no chats, and the session alone doesn't tie 'mine' to 'law'.
  main.reset({ answers: { chatListThreads: () => refusal('unreachable') } });
  expect(await hasPresetChats(cache, 'law')).toBe(false);

  rememberPresetChat('mine', 'law');
  expect([await hasPresetChats(cache, 'law'), await hasPresetChats(cache, 'sales')]).toEqual([true, false]);
  // With the start forgotten, only the server's section can still make 'law' true.
  forgetPresetChat('mine');
  main.answers.chatListThreads = (query) =>
    success({ ...page, items: query?.section === 'preset:law' ? [thread('elsewhere')] : [] });
  expect([await hasPresetChats(cache, 'law'), await hasPresetChats(cache, 'sales')]).toEqual([true, false]);
});

test('a chat keeps its preset when neither this page nor a list of the server tells it', () => {
  const cache = new QueryClient();
  cache.setQueryData(LOCAL_SESSIONS_KEY, [session('old', { preset: { id: 'law', sites: [] } }), session('plain')]);
  // Neither chat has a server row or a noted start, so the preset kept in the session decides.
  expect(['old', 'plain'].map((id) => threadPreset(cache, id).id)).toEqual(['law', null]);
});

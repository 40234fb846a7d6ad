/*
 * Checks that temporary chats are discarded once, after an engine failure and after an earlier
 * run, without touching those that this run has opened. Two tests use a fake engine whose list of
 * chats shrinks with each deletion; the one about a dead engine opens a real test account and
 * kills the engine's process.
 */
import { existsSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { orvantaMetadata } from '../../../contract/chat-metadata.ts';
import { refusal, success } from '../../../shared/result.ts';
import { openTestAccount } from '../../account/test-account.ts';
import { openTestChat, PATIENCE } from '../../account/test-chat.ts';
import { readLockFile } from '../../engine/process/engine-lock.ts';
import { createTestLog } from '../../server/test-log.ts';
import { createTemporaryDiscard } from './discard-temporary.ts';
import { createKnownChats } from './known-chats.ts';

/** With an engine that holds these temporary chats, each in the folder of its name. */
function discardOf(...chats: readonly string[]) {
  let held = chats.map((id) => ({ id, directory: `/real/chats/${id}`, metadata: orvantaMetadata(null, true) }));
  const knownChats = createKnownChats();
  const { logger, lines } = createTestLog();
  const list = async () => success(held);
  const noteDiscarded = knownChats.forget;
  const discard = createTemporaryDiscard({
    requests: { ask: list, send: async () => ({ ...refusal('unused'), cause: 'fault' }) },
    knownChats,
    abort: async () => {},
    async deleteSession({ sessionID }) {
      // A second deletion of the same chat is refused, so a chat that is tried twice would show up
      // as a false result and a warning.
      if (!held.some(({ id }) => id === sessionID)) return refusal('gone');
      held = held.filter(({ id }) => id !== sessionID);
      noteDiscarded(sessionID);
      return success(null);
    },
    noteDiscarded,
    logger,
  });
  return { ...discard, knownChats, lines, held: () => held.map(({ id }) => id) };
}

test('the page and the account may end together, and each temporary chat goes once', async () => {
  const { discardTemporary, held, knownChats, lines } = discardOf('one', 'two');
  // One known temporary chat is enough to make discardTemporary ask the engine; 'two' is then
  // learned from the metadata in the listing.
  knownChats.noteTemporary('one');
  expect(await Promise.all([discardTemporary(), discardTemporary()])).toEqual([true, true]);
  expect([held(), lines]).toEqual([[], []]);
});

test('a temporary chat that is discarded while the engine is down goes when it is back', async () => {
  const account = await openTestAccount();
  const { chat } = account.block;
  const { sessionID, directory } = await openTestChat(account, 'practice', true);
  process.kill(readLockFile(account.lockFile)!.pid, 'SIGKILL');
  // Until the account has noticed the loss, it might still take the engine for ready.
  await vi.waitFor(() => expect(chat.engineState().status).toBe('restarting'), PATIENCE);
  expect(await chat.discardTemporary({ sessionID, directory })).toBe(true);
  // The discard counts as done, yet the folder stays until the engine is back and has dropped the
  // chat.
  expect(existsSync(directory)).toBe(true);
  await vi.waitFor(() => expect(existsSync(directory)).toBe(false), PATIENCE);
});

test('what the last run has left goes, and not the chat that is being opened meanwhile', async () => {
  const { discardLeftOver, held, knownChats } = discardOf('left', 'opened', 'opening');
  knownChats.noteMade('opened', { temporary: true, preset: null });
  // This chat has no noted id yet, so its folder has to tell. The engine spells that
  // /real/chats/opening, not /chats/opening, and the two must still match. The promise never
  // settles, which keeps the chat in the making.
  void knownChats.whileMaking('/chats/opening', () => new Promise(() => {}));
  expect(await discardLeftOver()).toBe(true);
  expect(held()).toEqual(['opened', 'opening']);
});

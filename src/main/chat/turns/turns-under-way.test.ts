/*
 * Checks which messages on their way are stopped, which stay, and when a chat or the engine counts
 * as busy. The turns come from `createTestTurns`, whose engine takes every stop, so the outcome
 * depends on the order in which turns begin, give way, are handed over and end.
 */
import { expect, test } from 'vitest';
import { success } from '../../../shared/result.ts';
import { createTestTurns } from './test-turns.ts';
import type { TurnsUnderWay } from './turns-under-way.ts';

const CHAT = { sessionID: 'chat', directory: '/chats/1' };
const BUSY = success({ chat: { type: 'busy' } });

test.each<[what: string, stop: (turns: TurnsUnderWay) => unknown]>([
  ['a stop', (turns) => turns.abort(CHAT)],
  ['the end of the account', (turns) => turns.stopOutgoing()],
])('%s reaches every message on its way, not only the newest', (_, stop) => {
  const turns = createTestTurns();
  // Must come before `begin`: with a message already on its way in the chat, `beginIfFree` would
  // give null.
  const scheduled = turns.beginIfFree('chat')!;
  const written = turns.begin('chat');
  stop(turns);
  expect([scheduled.stopped.aborted, written.stopped.aborted]).toEqual([true, true]);
});

test('a newer message takes the place of one that waits for its documents, and of none that is past that', async () => {
  const turns = createTestTurns();
  const [sent, waiting] = [turns.begin('chat'), turns.begin('chat')];
  // This task is over when the next message begins, so the turn no longer gives way; the one below
  // never ends its task and still does.
  await sent.giveWayDuring(async () => {});
  void waiting.giveWayDuring(() => new Promise(() => {}));
  turns.begin('other');
  expect(waiting.stopped.aborted).toBe(false);
  turns.begin('chat');
  expect([sent.stopped.aborted, waiting.stopped.aborted]).toEqual([false, true]);
});

test('what another window sends takes the place of what the last one had on its way, unless the engine is given that', () => {
  const turns = createTestTurns();
  const [waiting, handedOver, other] = [turns.begin('chat'), turns.begin('chat'), turns.begin('other')];
  // Comes before the words are taken up, and spares this message: a left one is stopped only if it
  // isn't handed over.
  handedOver.handOver();
  turns.wordsTakenUp();
  const written = turns.begin('chat');
  // Doesn't stop `written`, which began after the words were taken up and so doesn't count as
  // left.
  turns.begin('chat');
  expect([waiting, handedOver, other, written].map(({ stopped }) => stopped.aborted)).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

test('a chat is taken until the last of its messages has ended', () => {
  const turns = createTestTurns();
  const [older, newer] = [turns.begin('chat'), turns.begin('chat')];
  newer.end();
  expect(turns.beginIfFree('chat')).toBeNull();
  older.end();
  expect(turns.beginIfFree('chat')).not.toBeNull();
});

test('what the person writes goes out while a scheduled turn is being stopped, and ends the waiting for that', async () => {
  let checks = 0;
  let written: ReturnType<TurnsUnderWay['begin']> | null = null;
  // The engine stays busy throughout, so only the handing over can end the wait. The message begun
  // at check 2 changes nothing yet; handed over at check 4, it overtakes the stop, which then
  // succeeds after four checks.
  const turns = createTestTurns(() => {
    checks += 1;
    if (checks === 2) written = turns.begin('chat');
    if (checks === 4) written?.handOver();
    return BUSY;
  });
  const scheduled = turns.beginIfFree('chat')!;
  expect(await turns.abortUntilIdle(CHAT)).toEqual(success(null));
  expect([checks, scheduled.stopped.aborted, written!.stopped.aborted]).toEqual([4, true, false]);
});

test('a message that the engine is being given keeps the engine from starting anew for another chat', () => {
  const turns = createTestTurns();
  // The window has told of no active chats, so the `true` passed below is not used. Without this
  // report it would decide, and the first expectation would fail.
  turns.reportActiveTurns([]);
  const scheduled = turns.beginIfFree('chat')!;
  expect(turns.isAnotherBusy('other', true)).toBe(false);
  scheduled.handOver();
  // Only another chat is held up: a chat's own message, though handed over, doesn't count against
  // it.
  expect([turns.isAnotherBusy('other', true), turns.isAnotherBusy('chat', true)]).toEqual([true, false]);
  scheduled.end();
  expect(turns.isAnotherBusy('other', true)).toBe(false);
});

/*
 * Plays engine events into the compaction guard and checks which turns it aborts and which stopped
 * compactions it settles, and when. The abort and settle functions are mocks, so the order of
 * calls can be read from them between the steps.
 */
import { expect, test, vi } from 'vitest';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import { refusal, success } from '../../../shared/result.ts';
import { createTestLog } from '../../server/test-log.ts';
import { createCompactionGuard } from './compaction-guard.ts';

const event = (sessionID: string, type: string, properties: object = {}, directory: string | null = '/chat') =>
  ({ id: null, project: null, type, sessionID, directory, properties: { ...properties } }) satisfies EngineEvent;

test('a turn that a message began is stopped where its folder is known, and settled once the engine rests', async () => {
  const { logger, lines } = createTestLog();
  // Refuses, so that the warning awaited at the end gets logged.
  const abort = vi.fn(async () => refusal('gone'));
  const settle = vi.fn(async () => success(null));
  const guard = createCompactionGuard({ abort, settle, logger });
  // Each letter of ids stands for one message with its own compaction part.
  const sumUp = (sessionID: string, ids: string, directory?: string | null) => {
    for (const messageID of ids) {
      const part = { type: 'compaction', id: `part-${messageID}`, messageID };
      guard.handle(event(sessionID, 'message.part.updated', { part }, directory));
    }
  };
  for (const chat of ['chat', 'nowhere']) guard.turnStarted(chat);
  // No turn was started for this session, so its four compactions go unnoticed.
  sumUp('subtask', 'abcd');
  // The null is passed on as it is, while leaving the argument out gives the default folder.
  sumUp('nowhere', 'abc', null);
  expect(abort).not.toHaveBeenCalled();
  sumUp('chat', 'abcd');
  // The messages a and b pass; c and d each cause an abort.
  expect(abort.mock.calls).toEqual(Array(2).fill([{ sessionID: 'chat', directory: '/chat' }]));
  expect(settle).not.toHaveBeenCalled();

  // The first idle event ends the turn and forgets it, so the second settles nothing again.
  guard.handle(event('chat', 'session.status', { status: { type: 'idle' } }));
  guard.handle(event('chat', 'session.idle'));
  const stopped = (messageID: string) => [
    { sessionID: 'chat', directory: '/chat', part: { id: `part-${messageID}`, messageID } },
  ];
  expect(settle.mock.calls).toEqual([stopped('c'), stopped('d')]);

  // The end of this one isn't told.
  guard.turnStarted('chat');
  // Nothing has been stopped yet, so the turn stays watched and its count goes on to g.
  guard.foundAtRest('chat');
  sumUp('chat', 'efg');
  guard.foundAtRest('chat');
  expect(settle.mock.calls.slice(2)).toEqual([stopped('g')]);
  await vi.waitFor(() => expect(lines).toContain('engine: could not abort a compaction over the limit'));
});

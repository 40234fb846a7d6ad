/*
 * Feeds the journal a short run of events and compares the lines it hands to its output. Streamed
 * events show up only as a number on the line of the session's next `session.idle`, counted for
 * each session apart.
 */
import { expect, test } from 'vitest';
import { EngineEventJournal } from './engine-event-journal.ts';

test('counts what streams by session and writes the rest down', () => {
  const lines: unknown[] = [];
  const journal = new EngineEventJournal({ info: (message, fields) => lines.push({ message, ...fields }) });
  const record = (type: string, sessionID: string | null, properties = {}) =>
    journal.record({ id: null, type, sessionID, directory: null, project: null, properties });

  // Three deltas and the `message.updated` make the 4 of s1, and `session.diff` the 1 of s2; none
  // of them writes a line.
  for (let times = 0; times < 3; times++) record('message.part.delta', 's1');
  record('message.updated', 's1');
  record('session.diff', 's2');
  record('session.status', 's1', { status: { type: 'retry', attempt: 2, next: 5 } });
  record('session.status', null, { status: 'busy' });
  record('permission.asked', 's1', { messageID: '', part: { messageID: 'm1' }, path: '/secret' });
  for (const session of ['s1', 's1', 's2']) record('session.idle', session);

  const line = (type: string, sessionID: string | null, rest = {}) => ({
    message: 'engine event',
    type,
    sessionID,
    messageID: null,
    ...rest,
  });
  // Whole lines are compared, so a property that slipped into the log, such as `path` or `next`,
  // would fail here.
  expect(lines).toEqual([
    line('session.status', 's1', { status: 'retry', attempt: 2 }),
    line('session.status', null),
    line('permission.asked', 's1', { messageID: 'm1' }),
    line('session.idle', 's1', { streamed: 4 }),
    line('session.idle', 's1', { streamed: 0 }),
    line('session.idle', 's2', { streamed: 1 }),
  ]);
});

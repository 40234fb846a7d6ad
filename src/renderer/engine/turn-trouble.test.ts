/*
 * Checks what readTurnTrouble makes of single engine events. Null means that an event tells
 * nothing about trouble, while an object whose trouble is null says that it is over.
 */
import { expect, test } from 'vitest';
import { readTurnTrouble } from './turn-trouble.ts';

/**
 * Read at 1000 below, so a next of 5000 leaves a wait of 4000.
 */
const retry = { status: { type: 'retry', attempt: 3, message: 'Cannot connect to API', next: 5000 } };
const part = (more: object) => ({ part: { type: 'text', text: 'Раз', ...more } });
const over = { trouble: null };

test.each([
  ['the engine tries again', 'session.status', retry, { trouble: { attempt: 3, waitMs: 4000 } }],
  ['the next attempt begins', 'session.status', { status: { type: 'busy' } }, null],
  ['its message is noted', 'message.updated', { info: { role: 'assistant' } }, null],
  ['what was cut off is closed', 'message.part.updated', part({ time: { start: 1, end: 2 } }), null],
  ['the model writes', 'message.part.updated', part({ time: { start: 1 } }), over],
  ['it goes on writing', 'message.part.delta', { delta: ' два' }, over],
  ['the turn ends', 'session.idle', {}, over],
])('when %s', (_, type, properties, told) => {
  const read = readTurnTrouble({ type, properties, sessionID: 'chat', directory: null }, 1000);
  // Only the named fields are compared, so the result may hold more than these.
  if (told) expect(read).toMatchObject({ sessionID: 'chat', ...told });
  else expect(read).toBeNull();
});

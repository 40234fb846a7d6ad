/*
 * Checks which words and which action follow from the state of the engine and of the chat.
 */
import { expect, test } from 'vitest';
import { engineIndicator, engineStall, idlePane } from './engine-wording.ts';

test('an engine that was given up for now counts as an error and as a stall; one that was never asked for doesn’t', () => {
  // Idle alone is no stall: the reason makes the difference, as `fresh` shows with null.
  const stalled = { status: 'idle', reason: 'timeout' } as const;
  expect(engineIndicator(stalled)).toEqual({ kind: 'error', label: 'Ассистент не запущен' });
  expect(engineStall(stalled)).toBe('Ассистент не перезапустился: сервер не ответил');

  const fresh = { status: 'idle', reason: null } as const;
  expect([engineIndicator(fresh), engineStall(fresh)]).toEqual([null, null]);
  expect(engineIndicator({ status: 'restarting', reason: 'timeout' })?.kind).toBe('busy');
});

// The rows pin the order of precedence. The first has both a problem and a stall, and the problem
// wins; the fourth has a ready engine, yet a chat on its way still holds back the offer of a new
// one.
test.each([
  ['сбой', 'стоит', false, false, 'retry'],
  [null, 'стоит', false, true, 'retry-engine'],
  [null, null, false, false, 'none'],
  [null, null, true, true, 'none'],
  [null, null, false, true, 'new-chat'],
])(
  'with the problem %s, the stall %s, a chat on its way (%s) and a ready engine (%s) one can %s',
  (problem, stall, opening, engineReady, action) => {
    expect(idlePane({ problem, stall, opening, engineReady }).action).toBe(action);
  },
);

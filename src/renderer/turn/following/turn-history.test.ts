/*
 * Checks how settledTurn and caughtUpTurn judge a session from its status and history, which a
 * fake bridge supplies. The one test changes that bridge as it goes, so its order matters.
 */
import { expect, test } from 'vitest';
import { main } from '../../testing/fake-bridge.ts';
import { caughtUpTurn, settledTurn } from './turn-history.ts';

const SESSION = { sessionID: 'session-1', directory: '/chats/session-1' };
const IDLE = { ok: true, value: 'idle' } as const;

test('a turn whose engine rests is whole only when its history says so', async () => {
  const answer = (time: object) => [
    { info: { id: 'q1', role: 'user' }, parts: [{ type: 'text', text: 'Привет' }] },
    { info: { id: 'a1', role: 'assistant', time }, parts: [{ type: 'text', text: 'Добрый' }] },
  ];
  main.reset({ sessionStatus: IDLE, history: answer({ created: 1, completed: 2 }) });
  expect(await settledTurn(SESSION)).toMatchObject({ status: 'complete', content: [{ text: 'Добрый' }] });

  // The status stays idle; only the completed time is gone. That turns the same answer into an
  // error with an empty reason.
  main.history = answer({ created: 1 });
  const cutShort = { status: 'error', error: '', content: [{ text: 'Добрый' }] };
  expect(await settledTurn(SESSION)).toMatchObject(cutShort);
  expect(await caughtUpTurn(SESSION)).toMatchObject({ ended: cutShort });

  // An unreadable history proves no end, even with an idle engine, so both give null.
  main.answers = { chatLoadMessages: () => ({ ok: false, reason: 'Нет ответа.' }) };
  expect([await settledTurn(SESSION), await caughtUpTurn(SESSION)]).toEqual([null, null]);
});

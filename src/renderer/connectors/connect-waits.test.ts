/*
 * Checks the functions around a sign-in that is being waited for: how long it runs, when a list of
 * connectors ends it, which notes fade and how codes are worded. The current time is passed in as
 * a number, so deadlines count from one fixed NOW and no timers are needed. Waits are built with
 * startedWait from an empty map and then handed to the function under test.
 */
import { expect, test } from 'vitest';
import { connector } from '../testing/sample-connectors.ts';
import {
  CEILING_NOTE,
  connectWords,
  disconnectWords,
  expiredWaits,
  finishedWaits,
  startedWait,
  WAITING_HINT,
  withoutRows,
} from './connect-waits.ts';

const MINUTE = 60_000;
const NOW = Date.parse('2026-05-01T12:00:00Z');
const at = (minutes: number) => new Date(NOW + minutes * MINUTE).toISOString();

const connected = (connectedAt: string) =>
  connector('mail', 'active', { connection: { status: 'active', connectedAt, expiresAt: null } });

// 5 minutes lies between now and the ceiling of 10 and is taken. 20 is beyond the ceiling and -1
// is already past; the unreadable and the missing time parse to NaN, which fails both comparisons,
// so the ceiling holds for all four.
test.each([
  [at(5), 5],
  [at(20), 10],
  [at(-1), 10],
  ['скоро', 10],
  [null, 10],
])('a sign-in that the service lets run until %s is awaited for %d minutes', (expiresAt, minutes) => {
  const waits = startedWait(new Map(), 'id-mail', NOW, expiresAt);
  // The last millisecond still belongs to the wait; it takes one more to end it.
  expect(expiredWaits(waits, NOW + minutes * MINUTE)).toEqual([]);
  expect(expiredWaits(waits, NOW + minutes * MINUTE + 1)).toEqual(['id-mail']);
});

// Without a since any active connection ends the wait; with 'old' it must have another time. These
// strings are only compared for equality, so they needn't be dates.
test.each([
  ['is still to come', null, [connector('mail', 'not_connected')], false],
  ['is there', null, [connected('new')], true],
  ['is still the old one', 'old', [connected('old')], false],
  ['was renewed', 'old', [connected('new')], true],
  ['is shared by now', null, [connector('mail', 'not_connected', { authMode: 'shared' })], true],
  ['has gone', null, [], true],
])('where the connection %s', (_state, since, views, finished) => {
  const waits = startedWait(new Map(), 'id-mail', NOW, null, since);
  expect(finishedWaits(waits, views)).toEqual(finished ? ['id-mail'] : []);
});

test('a note fades with the connectors that it speaks of, unless it tells of a failure', () => {
  const ceiling = { ids: ['id-mail', 'id-crm'], words: CEILING_NOTE, fades: 'connected' } as const;
  expect(withoutRows(ceiling, [connector('mail', 'active')])?.ids).toEqual(['id-crm']);
  expect(withoutRows({ ...ceiling, ids: ['id-mail'] }, [connector('mail', 'active')])).toBeNull();
  const failure = { ids: ['id-mail'], words: connectWords('http_502') };
  // The same object, not a copy: a note that loses no row keeps its identity.
  expect(withoutRows(failure, [connector('mail', 'active')])).toBe(failure);
  const renewal = { ids: ['id-mail'], words: WAITING_HINT, fades: 'renewed', since: 'old' } as const;
  expect(withoutRows(renewal, [connected('old')])).toBe(renewal);
  expect(withoutRows(renewal, [connected('new')])).toBeNull();
});

// A status is read out of the code itself, an unknown code is put behind the words for the action,
// and internal_error has its own sentence for each action.
test.each([
  ['http_502', 'Сервер ответил ошибкой 502', 'Сервер ответил ошибкой 502'],
  ['rate_limited', 'Подключиться не удалось: rate_limited', 'Отключить не удалось: rate_limited'],
  [
    'internal_error',
    'Окно не смогло начать подключение — попробуйте ещё раз',
    'Окно не смогло отключить — попробуйте ещё раз',
  ],
])('%s is told in words', (code, connecting, disconnecting) => {
  expect([connectWords(code), disconnectWords(code)]).toEqual([connecting, disconnecting]);
});

import { expect, test } from 'vitest';
import {
  CEILING_NOTE,
  connecting,
  connectWords,
  expiredWaits,
  finishedWaits,
  forgetConnecting,
  startedWait,
  withoutRows,
} from './connect-waits.ts';
import type { ConnectorView } from './connector-list.ts';

const MINUTE = 60_000;
const NOW = Date.parse('2026-05-01T12:00:00Z');
const at = (minutes: number) => new Date(NOW + minutes * MINUTE).toISOString();

const connector = (
  status: ConnectorView['connection']['status'],
  connectedAt: string | null = null,
  authMode: ConnectorView['authMode'] = 'per_user',
): ConnectorView => ({
  ...{ id: 'mail', slug: 'mail', name: 'Почта', description: null, authMode, tools: [] },
  connection: { status, connectedAt, expiresAt: null },
});

test.each([
  [at(5), 5],
  [at(20), 10],
  [at(-1), 10],
  ['скоро', 10],
  [null, 10],
])('a sign-in that the service lets run until %s is awaited for %d minutes', (expiresAt, minutes) => {
  const waits = startedWait(new Map(), 'mail', NOW, expiresAt);
  expect(expiredWaits(waits, NOW + minutes * MINUTE)).toEqual([]);
  expect(expiredWaits(waits, NOW + minutes * MINUTE + 1)).toEqual(['mail']);
});

test.each([
  ['is still to come', null, [connector('not_connected')], false],
  ['is there', null, [connector('active', 'new')], true],
  ['is still the old one', 'old', [connector('active', 'old')], false],
  ['was renewed', 'old', [connector('active', 'new')], true],
  ['is shared by now', null, [connector('not_connected', null, 'shared')], true],
  ['has gone', null, [], true],
])('where the connection %s', (_state, since, views, finished) => {
  const waits = startedWait(new Map(), 'mail', NOW, null, since);
  expect(finishedWaits(waits, views)).toEqual(finished ? ['mail'] : []);
});

test('a note fades with the connectors that it speaks of, unless it tells of a failure', () => {
  const ceiling = { ids: ['mail', 'crm'], words: CEILING_NOTE, fades: 'connected' } as const;
  expect(withoutRows(ceiling, [connector('active')])?.ids).toEqual(['crm']);
  expect(withoutRows({ ...ceiling, ids: ['mail'] }, [connector('active')])).toBeNull();
  const failure = { ids: ['mail'], words: connectWords('http_502') };
  expect(withoutRows(failure, [connector('active')])).toBe(failure);
  expect(failure.words).toBe('Сервер ответил ошибкой 502');
  expect(connectWords('rate_limited')).toBe('Подключиться не удалось: rate_limited');
});

test('whoever signs in next begins with nothing of the last person’s', () => {
  const { epoch } = connecting.state;
  connecting.set({ starting: new Set(['mail']) });
  forgetConnecting();
  expect(connecting.state).toMatchObject({ starting: new Set(), epoch: epoch + 1 });
});

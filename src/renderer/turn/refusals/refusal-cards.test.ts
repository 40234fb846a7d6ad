/*
 * Checks how a failed tool call becomes a refusal card: the code in its result and what is known
 * of the connector decide the action, the id and the bar. It also covers the dropping of repeats
 * and which connection states count as stale.
 */
import { expect, test } from 'vitest';
import { staleAccess } from '../../connectors/connector-list.ts';
import { connector } from '../../testing/sample-connectors.ts';
import { call } from '../../testing/test-parts.ts';
import { collidedAccess, refusalCards } from './refusal-cards.ts';

const VIEWS = [connector('crm', 'active'), connector('staff', 'active', { authMode: 'shared' })];
const refused = (tool: string, code: string) => call(`orvanta_${tool}`, {}, { isError: true, result: `${code}: no` });

test.each([
  ['crm', 'unauthorized', { connector: 'CRM', action: 'Подключить заново', connectId: 'id-crm', raisesBar: true }],
  ['staff', 'unauthorized', { connector: 'STAFF', action: null, connectId: null, raisesBar: false }],
  ['gone', 'unauthorized', { connector: 'gone', action: null, connectId: null, raisesBar: false }],
  ['gone', 'connector_not_connected', { action: 'Подключить', connectId: null }],
  ['crm', 'tool_not_available', { action: null, connectId: null }],
  ['crm', 'connector_refresh_failed', { action: null, raisesBar: false }],
])('%s refusing with %s leaves the person this to do', (slug, code, card) => {
  // The match is partial, so a row names only the fields that matter to it.
  expect(refusalCards([refused(`${slug}-find_deals`, code)], VIEWS)).toMatchObject([{ tool: 'find deals', ...card }]);
});

test('an answer says each refusal once, and a thread raises the bar by the first refusal of each connector', () => {
  const calls = ['unauthorized', 'unauthorized', 'tool_not_available'].map((code) => refused('crm-find_deals', code));
  expect(refusalCards(calls, VIEWS).map(({ kind }) => kind)).toEqual(['access_refused', 'not_approved']);
  expect(collidedAccess(calls, VIEWS).map(([id]) => id)).toEqual(['id-crm']);
  // Reversed, the connector's first refusal is tool_not_available, which raises no bar, and the
  // later unauthorized ones aren't looked at.
  expect(collidedAccess(calls.toReversed(), VIEWS)).toEqual([]);
});

test.each([
  ['expired', true],
  ['revoked', true],
  ['key_rejected', false],
  ['needs_update', false],
] as const)('a personal connection that is %s is stale: %s', (status, stale) => {
  // The shared connector is expired in each case, so the rows that expect false also show that it
  // doesn't count.
  expect(staleAccess([connector('staff', 'expired', { authMode: 'shared' }), connector('crm', status)])).toBe(stale);
});

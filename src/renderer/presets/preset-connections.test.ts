/*
 * Checks how the connectors that a preset names are matched with the person's views: for the
 * model, for the rows on screen, and after a refusal. The first test runs presetTurnContext and
 * presetConnections over the same data, so their order and their idea of a working connector are
 * held together. The table then gives refusedViews one view at a time and reads the status that
 * comes out.
 */
import { expect, test } from 'vitest';
import type { PresetDocument } from '../../contract/presets.ts';
import { connector } from '../testing/sample-connectors.ts';
import { presetConnections, refusedViews } from './preset-connections.ts';
import { presetTurnContext } from './preset-turn-context.ts';

const PRESET: PresetDocument = {
  title: 'Продажи',
  icon: 'sparkles',
  hero: { title: 'Что посчитаем?', subtitle: 'Назовите показатель' },
  sites: ['https://example.org'],
  skills: [],
  connectors: ['crm', 'gone', 'mail', 'wiki'],
  groups: [],
};
/**
 * In another order than the preset's. 'gone' has no view and 'other' isn't asked for, so neither
 * may turn up in a result.
 */
const VIEWS = [
  connector('wiki', 'not_connected', { authMode: 'shared' }),
  connector('mail', 'revoked'),
  connector('crm', 'active'),
  connector('other', 'active'),
];

test('the model learns which of a preset’s connectors work, in the order of the preset', () => {
  expect(presetTurnContext(PRESET, VIEWS)).toEqual({
    title: 'Продажи',
    sites: ['https://example.org'],
    connected: ['CRM', 'WIKI'],
    notConnected: ['MAIL'],
  });
  expect(presetConnections(PRESET, VIEWS)?.rows.map(({ name, label }) => `${name}: ${label}`)).toEqual([
    'CRM: Подключён',
    'MAIL: Доступ истёк',
    'WIKI: Подключён',
  ]);
});

const KEY = { personalAccess: { fields: [{ id: 'key', label: 'Ключ', secret: true, hint: '' }] } };

test.each([
  ['access_refused', connector('crm', 'active'), 'expired'],
  ['access_refused', connector('crm', 'active', KEY), 'key_rejected'],
  ['refresh_failed', connector('crm', 'active'), 'expired'],
  ['not_connected', connector('crm', 'active'), 'not_connected'],
  ['not_approved', connector('crm', 'active'), null],
  ['access_refused', connector('crm', 'active', { authMode: 'shared' }), null],
  ['access_refused', connector('crm', 'expired'), null],
  ['access_refused', connector('other', 'active'), null],
] as const)('after %s from %o it stands as %s', (kind, view, status) => {
  const after = refusedViews([view], { kind, slug: view.slug }, PRESET.connectors);
  // Null stands for a list that is left as it was.
  expect(after?.[0]?.connection.status ?? null).toBe(status);
});

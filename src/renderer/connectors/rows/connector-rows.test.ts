/*
 * Runs made-up connectors through `connectorRows`, `connectorSections`, `stateBadge` and
 * `rowAction`, and compares the result as plain text. Each row becomes one string of name, badge,
 * subtitle and action labels joined by ` | `, so a change in wording, order or section shows up in
 * a single assertion. A second case leaves the administrator's records out.
 */
import { expect, test } from 'vitest';
import { connector } from '../../testing/sample-connectors.ts';
import { readConnectorRecords } from '../connector-records.ts';
import { connectorRows, connectorSections, rowAction, stateBadge } from './connector-rows.ts';

/**
 * The presence of `personalAccess` makes a row's access `key`; that is why CRM offers «Заменить
 * ключ» while MAIL, without it, offers «Подключить заново».
 */
const KEY = { personalAccess: { fields: [{ id: 'key', label: 'Ключ', secret: true, hint: '' }] } };
const TOOL = { name: 'find', description: null, group: 'read', alwaysAsk: false } as const;
const VIEWS = [
  connector('wiki', 'not_connected', { authMode: 'shared' }),
  connector('crm', 'active', {
    ...{ ...KEY, description: 'Сделки', tools: [TOOL] },
    connection: { status: 'active', connectedAt: null, expiresAt: null, valuesSet: true },
  }),
  connector('mail', 'active'),
  connector('disk', 'revoked'),
  connector('docs', 'expired'),
  connector('shop', 'key_rejected', KEY),
  connector('bank', 'needs_update', KEY),
  connector('chat', 'not_connected'),
];
/**
 * `id-wiki` and `id-chat` match views, so they add no rows and only decide `health`: CHAT gets the
 * failed-check suffix. The other three have no view and become rows of their own, after the
 * visible ones. OLD is disabled, and that is decided before its probe is looked at.
 */
const RECORDS = readConnectorRecords({
  connectors: [
    { id: 'id-wiki', probe: { status: 'ok' } },
    { id: 'id-chat', probe: { status: 'failed' } },
    { id: 'hr', name: 'HR', probe: { status: 'ok' } },
    { id: 'erp', name: 'ERP', probe: { status: 'failed', error: 'unreachable' } },
    { id: 'old', name: 'OLD', enabled: false, probe: { status: 'pending' } },
  ],
});

test('each connector says how it stands, and what the person can do about it', () => {
  // Both ids are awaited, but only DISK turns into `waiting`: MAIL is already active, which
  // waiting doesn't override. DISK still stays under «Нужно внимание», because the section comes
  // from the state before waiting is applied.
  const rows = connectorRows(VIEWS, RECORDS, new Set(['id-disk', 'id-mail']));
  const told = connectorSections(rows).map((section) => [
    section.title,
    ...section.rows.map((row) =>
      [row.name, stateBadge(row.state).label, row.subtitle, ...rowAction(row).map(({ label }) => label)].join(' | '),
    ),
  ]);
  const failed = ' · последняя проверка не прошла';
  expect(told).toEqual([
    [
      'Нужно внимание',
      'DISK | Ждём подтверждения | Продолжите подтверждение в браузере | Отменить',
      'DOCS | Доступ истёк | список появится после подключения | Подключить заново',
      'SHOP | Ключ не принят | Сервис не принял ключ — введите его заново | Подключить заново',
      'BANK | Нужно обновить данные | Администратор изменил настройки — введите данные заново | Обновить данные',
    ],
    [
      'Не подключены',
      `CHAT | Не подключён | список появится после подключения${failed} | Подключить`,
      'HR | Выдан не вам | Выдан не вашему отделу — вы видите его как администратор',
      `ERP | Не работает | Не работает — сотрудники его не видят${failed}`,
      'OLD | Выключен | Выключен — сотрудники его не видят',
    ],
    [
      'Подключены',
      'WIKI | Общий доступ | одобренных инструментов пока нет',
      'CRM | Подключён | Сделки · ключ задан · 1 инструмент | Заменить ключ | Отключить',
      'MAIL | Подключён | одобренных инструментов пока нет | Подключить заново | Отключить',
    ],
  ]);
});

// With null instead of records, the eight views give exactly eight rows, and even CHAT counts as
// `ok`.
test('whoever doesn’t manage connectors sees neither those of others nor how their checks went', () => {
  const rows = connectorRows(VIEWS, null);
  expect(rows).toHaveLength(VIEWS.length);
  expect(rows.every(({ health }) => health === 'ok')).toBe(true);
});

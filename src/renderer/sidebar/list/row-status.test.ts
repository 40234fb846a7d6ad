/*
 * Checks rowStatus and statusLabel together, through the text that a row ends up with. Each case
 * overrides a few fields of a quiet chat, and several set competing fields at once, which pins
 * down the one that wins.
 */
import { expect, test } from 'vitest';
import { EMPTY_LIVE_STATE, type LiveView, liveViewOf } from '../../live/live-state.ts';
import { rowStatus, statusLabel } from './row-status.ts';

/**
 * Taken from the empty live state, so a case need only name what differs.
 */
const QUIET = liveViewOf(EMPTY_LIVE_STATE, 'chat');

test.each<[string, Partial<LiveView> & { serverUnread?: boolean; open?: boolean }]>([
  ['Ответ прервался ошибкой', { hasError: true, status: 'awaiting-question' }],
  ['Ждёт разрешения', { status: 'awaiting-permission', localUnread: true }],
  ['Ждёт разрешения: изменить файл', { status: 'awaiting-permission', permissionKind: 'edit' }],
  ['Ждёт разрешения', { status: 'awaiting-permission', permissionKind: 'task' }],
  ['Ассистент задал вопрос', { status: 'awaiting-question' }],
  ['Сообщение ждёт вашего решения о файлах', { status: 'awaiting-files', localUnread: true }],
  ['Работает', { status: 'running', hasError: true, acked: true }],
  ['Работает в браузере', { status: 'running', browserActive: true }],
  ['Повторяет попытку: модель не отвечает', { status: 'retry', browserActive: true }],
  ['Новый ответ', { localUnread: true, hasError: true, acked: true }],
  ['Новый ответ', { serverUnread: true }],
  ['Ничего нового', { localUnread: true, serverUnread: true, open: true }],
  ['Ничего нового', { status: 'awaiting-question', acked: true }],
])('“%s” is said of %j', (label, { serverUnread = false, open = false, ...live }) => {
  // The status doesn't carry the kind of permission, so the label gets it separately; where a case
  // leaves it undefined, the parameter's default of null applies.
  const status = rowStatus({ live: { ...QUIET, ...live }, serverUnread, open });
  expect(statusLabel(status, live.permissionKind)).toBe(label);
});

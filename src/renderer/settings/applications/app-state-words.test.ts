/*
 * Checks the words and the action offered for a program in a given state, using the real list of
 * programs and rows built by hand. No component is rendered.
 */
import { expect, test } from 'vitest';
import { LOCAL_APPS, type LocalAppStatus } from '../../wording/local-app-wording.ts';
import { appAction, appBadge, appSummary } from './app-state-words.ts';

/**
 * An unknown id fails the test at once, and as `expect.fail` never returns, the result needs no
 * check for undefined.
 */
const app = (id: string) => LOCAL_APPS.find((known) => known.id === id) ?? expect.fail();
const row = (id: string, state: LocalAppStatus['state'], registered = false) => ({
  app: app(id),
  failure: null,
  status: { state, registered, message: '' },
});

test.each([
  ['word', 'off', false, 'Подключить Word'],
  ['word', 'on', true, 'Отключить Word'],
  ['word', 'disabled_by_app', true, 'Включить снова'],
  ['excel', 'blocked_by_policy', false, undefined],
  ['excel', 'blocked_by_policy', true, 'Отключить Excel'],
  ['blender', 'addon_missing', false, 'Установить дополнение'],
  ['blender', 'addon_missing', true, 'Отключить Blender'],
] as const)('%s that is %s (set up: %s) offers %s', (id, state, registered, label) => {
  // An expected `undefined` stands for no action at all: a program blocked by policy can be
  // switched off if it was set up, but not on.
  expect(appAction(row(id, state, registered))?.label).toBe(label);
});

test('an add-on that only the person can install has no button', () => {
  // The same state without `installByHand` offers «Установить дополнение» in the table above, so
  // the flag alone removes the button.
  const { status, ...blender } = row('blender', 'addon_missing');
  expect(appAction({ ...blender, status: { ...status, installByHand: true } })).toBeNull();
});

test('a program is named where its state is told; a failure tells more than the state', () => {
  const disabled = row('excel', 'disabled_by_app');
  expect([appBadge(disabled)?.label, appSummary(disabled)]).toEqual([
    'Выключен в Excel',
    'Excel выключил Orvanta после сбоя или вручную',
  ]);
  // The state is still `disabled_by_app`; the failure takes precedence over it in the badge.
  expect(appBadge({ ...disabled, failure: 'boom' })?.label).toBe('Ошибка');
  // Before any status is known there is neither badge nor action, and the summary falls back to
  // the program's tagline.
  const unknown = { ...disabled, status: null };
  expect([appBadge(unknown), appAction(unknown), appSummary(unknown)]).toEqual([null, null, app('excel').tagline]);
});

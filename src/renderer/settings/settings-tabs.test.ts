/*
 * Checks which administration tabs a role and its groups bring, and where a wish for the 'users'
 * tab ends.
 */
import { expect, test } from 'vitest';
import { resolveActiveTab, settingsGroupsFor, settingsTabsFor } from './settings-tabs.ts';

const SALES = { id: '1', name: 'Продажи', manages: true };

test.each([
  ['a member', 'member', [{ ...SALES, manages: false }], null, 'account'],
  ['a member whose role isn’t known yet', null, [], null, 'account'],
  ['a manager', 'member', [SALES], ['Навыки отдела'], 'account'],
  [
    'an owner who also manages',
    'owner',
    [SALES],
    ['Сотрудники', 'Отделы', 'Модели', 'Навыки команды', 'Пресеты', 'Данные'],
    'users',
  ],
] as const)('%s gets the tabs that are theirs', (_, role, groups, administration, opened) => {
  // The two common groups come first, so a third one can only be the administration. Where there
  // is none, `managing` is null and the list is compared as null.
  const [, , managing = null] = settingsGroupsFor(role, groups);
  expect(managing?.tabs.map(({ label }) => label) ?? null).toEqual(administration);
  expect(resolveActiveTab('users', settingsTabsFor(role, groups))).toBe(opened);
});

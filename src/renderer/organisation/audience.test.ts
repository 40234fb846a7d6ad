/*
 * Checks the wording of a record's audience from end to end, by running each entry through
 * `audienceOf` and then `audienceLabel` against two fixed departments, one with four members and
 * one with none.
 */
import { expect, test } from 'vitest';
import { audienceLabel, audienceOf } from './audience.ts';
import type { RecordScope } from './catalogue-records.ts';

const GROUPS = [
  { id: 'sales', name: 'Продажи', members: 4 },
  { id: 'empty', name: 'Новый', members: 0 },
];
const grant = { id: '1', subjectUserId: 'anna', subjectGroupId: null };
const groupGrant = { id: '2', subjectUserId: null, subjectGroupId: 'sales' };
/**
 * A group id outside `GROUPS`, such as `gone`, leads to the unknown department.
 */
const of = (groupId: string): RecordScope => ({ kind: 'group', groupId });

test.each([
  [{ scope: { kind: 'box' } as const }, 'Видят все сотрудники'],
  [{ scope: { kind: 'personal', ownerUserId: 'anna' } as const }, 'Только владелец'],
  [{ scope: of('sales') }, 'В отделе: 4'],
  [{ scope: of('sales'), grants: [grant, groupGrant] }, 'В отделе: 4 и 1 поимённо, ещё 1 отделам'],
  [{ scope: of('empty') }, 'Включена, но в отделе никого'],
  [{ scope: of('empty'), grants: [groupGrant] }, 'В отделе: 0 и ещё 1 отделам'],
  [{ scope: of('empty'), enabled: false }, 'Выключена — не видит никто'],
  [{ scope: of('gone'), grants: [grant] }, 'Отдел не из списка и 1 поимённо'],
])('%j: «%s»', (entry, label) => {
  // The entry is spread last, so a row gives only what differs from an enabled record without
  // grants.
  expect(audienceLabel(audienceOf({ enabled: true, grants: [], ...entry }, GROUPS))).toBe(label);
});

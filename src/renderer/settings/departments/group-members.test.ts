/*
 * Reads members from raw records and checks the wording of who added them: a current name goes
 * before the stored label, and a date that can't be read is left out.
 */
import { expect, test } from 'vitest';
import { grantedLabel, readGroupMembers } from './group-members.ts';

const grantedAt = '2026-03-05T09:00:00Z';

test.each([
  [{ grantedBy: 'boss', grantedByLabel: 'Старое имя', grantedAt }, 'добавил Ольга, 05.03.2026'],
  [{ grantedBy: 'gone', grantedByLabel: 'Пётр' }, 'добавил Пётр'],
  [{ grantedBy: 'gone', grantedAt: 'soon' }, 'добавил кто-то не из списка'],
  [{ grantedAt }, 'добавлен 05.03.2026'],
  [{}, 'добавлен'],
])('%j: «%s»', (granted, label) => {
  // The second entry has no userId.
  const [member] = readGroupMembers({ members: [{ userId: 'anna', ...granted }, { email: 'nobody' }] });
  expect(member && grantedLabel(member, (id) => (id === 'boss' ? 'Ольга' : null))).toBe(label);
});

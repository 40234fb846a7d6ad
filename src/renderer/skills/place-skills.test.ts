/*
 * Checks which of several records with the same name gives a skill its area, and that a place
 * found earlier is carried over to a fresh list of skills. A small builder completes each record,
 * so a case names only the fields it is about.
 */
import { expect, test } from 'vitest';
import type { SkillRow } from '../../shared/skill-row.ts';
import { keepPlaces, placeSkills } from './place-skills.ts';

/**
 * Later spreads win, so `more` overrides the defaults. The id is the name unless given, so
 * namesakes share an id here.
 */
const row = (name: string, more: Partial<SkillRow>): SkillRow => ({
  ...{ id: name, name, description: null, folder: null, enabled: true, updatedAt: null, scope: null },
  ...{ author: null, ownId: null, mark: null },
  ...more,
});
const mail = { name: 'mail', description: null };
const box = { key: 'box', name: null };
const sales = { key: 'group:1', name: 'Продажи' };
const letters = { id: 'f1', name: 'Письма', scopeKey: null };

// The last column tells two cases apart: undefined where no record is usable, null where one was
// found but has no scope.
test.each([
  ['the record that is on', [row('mail', { enabled: false, scope: box }), row('mail', { scope: sales })], 'Продажи'],
  ['one that is off, where none is on', [row('mail', { enabled: false, scope: box })], 'общий'],
  ['no record that another one covers', [row('mail', { scope: sales, mark: 'shadowed-by-mine' })], undefined],
  ['a department without a name', [row('mail', { scope: { ...sales, name: null } })], 'отдел'],
  ['a personal one', [row('mail', { scope: { key: 'personal', name: null } })], 'личный'],
  ['one that belongs to nobody', [row('mail', {})], null],
])('a skill lives where its record does: %s', (_, rows, area) => {
  expect(placeSkills([mail], rows)[0]?.area).toBe(area);
});

test('places stay while nobody can tell them anew', () => {
  const placed = placeSkills([mail], [row('mail', { folder: letters, scope: box })]);
  const renewed = { ...mail, description: 'Пишет письма' };
  // The new description wins over the old one while the place stays; the folder is expected
  // without its `scopeKey`.
  expect(keepPlaces([renewed, { name: 'new', description: null }], placed)).toEqual([
    { ...renewed, folder: { id: 'f1', name: 'Письма' }, area: 'общий' },
    { name: 'new', description: null },
  ]);
});

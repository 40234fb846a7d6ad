/*
 * Checks the menu's model without rendering: which skills a query leaves and in what order, what
 * state a preset's skill is shown in, and how the preset's entries join the rest. Small builders
 * fill in the fields a case doesn't care about.
 */
import { expect, test } from 'vitest';
import type { SkillRow } from '../../../shared/skill-row.ts';
import { menuItems, presetEntry, slashMenu } from './slash-menu-model.ts';

const skill = (name: string, folder: string | null = null, description: string | null = null) => ({
  name,
  description,
  folder: folder === null ? null : { id: folder, name: folder },
});
const row = (name: string, more: Partial<SkillRow> = {}): SkillRow => ({
  ...{ id: name, name, description: null, folder: null, enabled: true, updatedAt: null, scope: null },
  ...{ author: null, ownId: null, mark: null },
  ...more,
});
const NOTHING = { shelf: [], enabling: new Set<string>(), preset: null };

test.each([
  ['', ['c', 'a', 'mail', 'letter']],
  [' АкТ', ['a', 'letter']],
  ['mail', ['mail', 'letter']],
  ['нет', []],
])('of the skills, «%s» leaves %j', (query, names) => {
  // The folders differ only in case, so they are two, and the Russian collation puts both before
  // «Я»; by code units «ё» would come after it. The skill without a folder goes last, even when it
  // matches.
  const skills = [
    skill('letter', null, 'Акты и mail'),
    skill('mail', 'Я'),
    skill('c', 'ёлка'),
    skill('a', 'Ёлка', 'Акт'),
  ];
  expect(slashMenu({ ...NOTHING, skills }, query).rest.map(({ name }) => name)).toEqual(names);
});

test.each([
  ['the engine has', { skills: [skill('x')] }, 'ready'],
  ['is off', { shelf: [row('x', { enabled: false })] }, 'off x'],
  ['is being switched on', { shelf: [row('x')], enabling: new Set(['x']) }, 'pending x'],
  ['was switched on elsewhere', { shelf: [row('x')] }, undefined],
  ['has a record that is on', { shelf: [row('x', { id: 'other', enabled: false }), row('x')] }, undefined],
  ['another one overrides', { shelf: [row('x', { enabled: false, mark: 'shadowed-by-mine' })] }, undefined],
  ['the person does not have', {}, undefined],
])('a skill of the preset that %s', (_, known, shown) => {
  // An entry that is off needs every usable record of that name to be off, so one that is on gives
  // null.
  const entry = presetEntry('x', { ...NOTHING, skills: [], ...known });
  // Flattens the entry to text: a ready one has no recordId and leaves just its state.
  expect(entry ? [entry.state, 'recordId' in entry && entry.recordId].filter(Boolean).join(' ') : undefined).toBe(
    shown,
  );
});

test('the skills of the preset come first and only once', () => {
  const preset = { title: 'Договоры', icon: null, skills: ['off', 'b'] };
  const input = { ...NOTHING, skills: [skill('a'), skill('b')], shelf: [row('off', { enabled: false })], preset };
  const names = (query: string) => menuItems(slashMenu(input, query)).map(({ name }) => name);
  expect(names('')).toEqual(['off', 'b', 'a']);
  // Neither "off" nor "b" holds an "a", so the whole preset section goes, title included.
  expect(names('a')).toEqual(['a']);
  expect(slashMenu(input, 'a').preset).toBeNull();
});

/*
 * Checks how the engine's skill list is read: which provisioned skills it confirms, and which
 * skills found in a chat's folder count as foreign. Both work on plain values, without an engine.
 */
import { expect, test } from 'vitest';
import { foreignSkills, skillEntriesOf, skillsTheEngineListed } from './engine-skill-list.ts';

const [a, b] = ['a', 'b'].map((name) => ({ name, description: null })) as [never, never];

test('only skills that the engine lists are offered, unless it gave no list', () => {
  const body = [{ name: 'b', location: '/skills/b/SKILL.md' }, { name: 7 }, null, { name: 'built-in' }];
  expect(skillsTheEngineListed([a, b], { status: 200, body })).toEqual({ kept: [b], unseen: ['a'] });
  // An object in place of a list counts as an empty list, so both skills are unseen; only a
  // missing answer or another status keeps them all.
  expect(skillsTheEngineListed([a, b], { status: 200, body: {} })).toEqual({ kept: [], unseen: ['a', 'b'] });
  for (const answer of [null, { status: 500, body }]) {
    expect(skillsTheEngineListed([a, b], answer)).toEqual({ kept: [a, b], unseen: [] });
  }
});

test('a skill of a chat’s folder is foreign even when it takes the name of one of ours', () => {
  const baseline = skillEntriesOf([{ name: 'built-in' }, { name: 'a', location: '/engine/skills/a/SKILL.md' }]);
  const found = skillEntriesOf([
    { name: 'built-in' },
    { name: 'a', location: '/project/skills/a/SKILL.md' },
    { name: 'new', location: '/engine/skills/new/SKILL.md' },
    { name: 'near', location: '/engine/skills-of-others/SKILL.md' },
    { name: 'nowhere' },
  ]);
  // `a` has a known name but another place, and `near` only shares the beginning of the trusted
  // folder's name. `new` is inside that folder and so is left out, while `nowhere` has no place
  // that could make it trusted.
  expect(foreignSkills(found, baseline, ['/engine/skills'])).toEqual([
    'a@/project/skills/a/SKILL.md',
    'near@/engine/skills-of-others/SKILL.md',
    'nowhere@',
  ]);
});

import { type AccessSource, accessOf } from '../access/access-of.ts';
import type { Entry } from '../access/catalogue.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { openSkills, type SkillDetails } from './skill-catalogue.ts';

export interface ShelfSkill extends Entry<SkillDetails> {
  readonly sources: readonly AccessSource[];
  /** Another skill of that name is nearer to the person and works in its place. */
  readonly shadowed: boolean;
}

const NEAREST_FIRST = ['personal', 'group', 'box'];

/** Every skill that the person sees. */
export function shelfOf(database: BoxDatabase, personId: string): readonly ShelfSkill[] {
  const sourcesOf = accessOf(database, personId);
  const skills = openSkills(database)
    .all()
    .map((skill) => ({ ...skill, sources: sourcesOf(skill) }))
    .filter(({ sources }) => sources.length > 0);
  const working = new Map<string, Entry>();
  for (const kind of NEAREST_FIRST) {
    for (const skill of skills) {
      if (skill.scope.kind === kind && !working.has(skill.name)) working.set(skill.name, skill);
    }
  }
  return skills.map((skill) => ({ ...skill, shadowed: working.get(skill.name)?.id !== skill.id }));
}

/** The one skill of each name that the person's assistant gets. */
export function workingSkills(database: BoxDatabase, personId: string): readonly ShelfSkill[] {
  return shelfOf(database, personId).filter(({ shadowed }) => !shadowed);
}

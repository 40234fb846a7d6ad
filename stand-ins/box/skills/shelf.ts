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

/** The records that the person has switched off. */
export function switchedOff(database: BoxDatabase, personId: string): readonly string[] {
  const chosen = database.first<{ disabled: string }>(
    'SELECT disabled FROM skill_choices WHERE person_id = ?',
    personId,
  );
  return JSON.parse(chosen?.disabled ?? '[]');
}

/** Those that the assistant may be told of: a name goes once all its records are switched off. */
export function searchableSkills(database: BoxDatabase, personId: string): readonly ShelfSkill[] {
  const off = new Set(switchedOff(database, personId));
  const shelf = shelfOf(database, personId);
  const names = new Set(shelf.filter(({ id }) => !off.has(id)).map(({ name }) => name));
  return shelf.filter(({ name, shadowed }) => !shadowed && names.has(name));
}

/** The one skill of each name that the person's assistant gets. */
export function workingSkills(database: BoxDatabase, personId: string): readonly ShelfSkill[] {
  return shelfOf(database, personId).filter(({ shadowed }) => !shadowed);
}

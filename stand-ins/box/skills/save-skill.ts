import type { UploadedSkill } from '../../../src/contract/skill-front-matter.ts';
import type { Entry } from '../access/catalogue.ts';
import type { RecordScope } from '../access/record-scope.ts';
import type { BoxParts } from '../box-parts.ts';
import { openSkills, type SkillDetails, skillsIn, storeBundle } from './skill-catalogue.ts';

export interface SkillPlace {
  readonly scope: RecordScope;
  /** Without a word on it, a skill that is replaced stays in its folder. */
  readonly folderId?: string | null | undefined;
}

/** In its place a skill is known by its name: the next upload of that name replaces it. */
export function saveSkill(
  { blobs, database }: Pick<BoxParts, 'blobs' | 'database'>,
  { name, description, ...bundle }: UploadedSkill,
  { scope, folderId }: SkillPlace,
  authorId: string,
): { readonly skill: Entry<SkillDetails>; readonly isNew: boolean } {
  const skills = openSkills(database);
  const contentHash = storeBundle(blobs, bundle);
  const earlier = skillsIn(database, scope).find((skill) => skill.name === name);
  if (!earlier) {
    const details = { description, contentHash, folderId: folderId ?? null };
    return { skill: skills.add({ name, enabled: true, scope, details }, authorId), isNew: true };
  }
  const details = { description, contentHash, folderId: folderId === undefined ? earlier.details.folderId : folderId };
  return { skill: skills.change(earlier.id, { details }), isNew: false };
}

import { type SkillBundleContent, skillBundleCanonicalString } from '../../../src/contract/skill-bundle.ts';
import type { UploadedSkill } from '../../../src/contract/skill-front-matter.ts';
import { type Entry, openCatalogue, type RecordScope, scopeKey } from '../access/catalogue.ts';
import type { BoxParts } from '../box-parts.ts';
import type { Blobs } from '../storage/blobs.ts';
import type { BoxDatabase } from '../storage/box-database.ts';

export interface SkillDetails {
  readonly description: string;
  readonly folderId: string | null;
  readonly contentHash: string;
}

export const openSkills = (database: BoxDatabase) => openCatalogue<SkillDetails>(database, 'skills');

export function skillsIn(database: BoxDatabase, scope: RecordScope): readonly Entry<SkillDetails>[] {
  return openSkills(database)
    .all()
    .filter((skill) => scopeKey(skill.scope) === scopeKey(scope));
}

/** Folders hold skills of their own place only. */
export const openSkillFolders = (database: BoxDatabase) => openCatalogue<null>(database, 'skill-folders');

/** A bundle is kept as its canonical text, so that the name of its file is the fingerprint that clients check. */
function storeBundle(blobs: Blobs, bundle: SkillBundleContent): string {
  return blobs.put(Buffer.from(skillBundleCanonicalString(bundle)));
}

export function storedBundle(blobs: Blobs, contentHash: string): SkillBundleContent {
  return JSON.parse(blobs.get(contentHash).toString());
}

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

import { type SkillBundleContent, skillBundleCanonicalString } from '../../../src/contract/skill-bundle.ts';
import { type Entry, openCatalogue } from '../access/catalogue.ts';
import { type RecordScope, scopeKey } from '../access/record-scope.ts';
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
export function storeBundle(blobs: Blobs, bundle: SkillBundleContent): string {
  return blobs.put(Buffer.from(skillBundleCanonicalString(bundle)));
}

export function storedBundle(blobs: Blobs, contentHash: string): SkillBundleContent {
  return JSON.parse(blobs.get(contentHash).toString());
}

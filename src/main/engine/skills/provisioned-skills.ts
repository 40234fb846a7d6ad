import { join } from 'node:path';
import type { Logger } from '../../log/logger.ts';
import { exists, hasBundleFiles, isInside, pruneStale } from './skill-folders.ts';
import { readManifest, recoverManifest, writeManifest } from './skill-manifest.ts';
import { isSystemSkill } from './system-skills.ts';

export interface ProvisionedSkill {
  readonly name: string;
  readonly description: string | null;
}

/** Whether the person has the skill switched on. */
export type IsSkillEnabled = (name: string) => boolean;

/** The skills that are on disk with all their files, without asking the server. */
export async function readProvisionedSkills(
  skillsRoot: string,
  isEnabled: IsSkillEnabled,
): Promise<readonly ProvisionedSkill[]> {
  const skills: ProvisionedSkill[] = [];
  for (const [name, files] of await readManifest(skillsRoot)) {
    const folder = join(skillsRoot, name);
    if (!isEnabled(name) || !isInside(skillsRoot, folder) || !(await hasBundleFiles(folder, files))) continue;
    skills.push({ name, description: files.description });
  }
  return skills;
}

/** Takes what the person switched off from the disk, also while the server can't be reached. */
export async function reconcileEnabledSkills(
  skillsRoot: string,
  isEnabled: IsSkillEnabled,
  logger: Logger,
): Promise<readonly ProvisionedSkill[]> {
  if (!(await exists(skillsRoot))) return [];
  const manifest = await recoverManifest(skillsRoot);
  const kept = new Map([...manifest].filter(([name]) => isEnabled(name) && !isSystemSkill(name)));
  await pruneStale(skillsRoot, kept, logger);
  await writeManifest(skillsRoot, kept);
  return readProvisionedSkills(skillsRoot, isEnabled);
}

export interface SkillHash {
  readonly name: string;
  readonly hash: string;
}

export async function provisionedHashes(skillsRoot: string): Promise<readonly SkillHash[]> {
  return Array.from(await readManifest(skillsRoot), ([name, { hash }]) => ({ name, hash }));
}

import { access, readdir, readFile, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { z } from 'zod';
import { isJsonObject } from '../../../contract/json-object.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { writeFileAtomicAsync } from '../../data-folder/private-files.ts';
import { isInside } from '../../data-folder/real-place.ts';
import type { Logger } from '../../log/logger.ts';

// One folder holds the server's skills, each in a folder of its own, and a manifest that tells what they were when they
// were written.

export interface ProvisionedSkill {
  readonly name: string;
  readonly description: string | null;
}

/** Whether the person has the skill switched on. */
export type IsSkillEnabled = (name: string) => boolean;

/** How a skill's folder is laid out; one of another layout is written again. */
export const LAYOUT = 2;

const provisionedSchema = z.object({
  hash: z.string(),
  description: z.string().nullable().catch(null),
  references: z
    .array(z.unknown())
    .catch([])
    .transform((paths) => paths.filter((path) => typeof path === 'string')),
  layout: z.number().optional().catch(undefined),
});

/** What a skill was when its files were written. */
export type ProvisionedFiles = z.infer<typeof provisionedSchema>;
/** By the skills' names. */
type SkillManifest = ReadonlyMap<string, ProvisionedFiles>;

const manifestFile = (skillsRoot: string) => join(skillsRoot, '.orvanta-provisioned.json');

/** What can't be read was never written: those skills are written again. */
export async function readManifest(skillsRoot: string): Promise<SkillManifest> {
  return (await readIntactManifest(skillsRoot)) ?? new Map();
}

/**
 * While nobody can give the skills again, a damaged manifest must not cost them: their folders tell which there are. Their
 * hashes fit nothing, so that the server's replace them as soon as it can be reached.
 */
export async function recoverManifest(skillsRoot: string): Promise<SkillManifest> {
  const intact = await readIntactManifest(skillsRoot);
  if (intact) return intact;
  const entries = await readdir(skillsRoot, { withFileTypes: true });
  const folders = entries.filter((entry) => entry.isDirectory());
  return new Map(folders.map(({ name }) => [name, { hash: '', description: null, references: [] }]));
}

/** Null when it is damaged. */
async function readIntactManifest(skillsRoot: string): Promise<SkillManifest | null> {
  const manifest = await readJson(manifestFile(skillsRoot));
  if (!isJsonObject(manifest)) return null;
  return new Map(
    Object.entries(manifest).flatMap(([name, member]) => {
      const files = provisionedSchema.safeParse(member);
      return files.success ? [[name, files.data]] : [];
    }),
  );
}

async function readJson(file: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(file, 'utf8'));
  } catch (error) {
    const isAbsent = (error as NodeJS.ErrnoException).code === 'ENOENT';
    return isAbsent ? {} : null;
  }
}

export async function writeManifest(skillsRoot: string, manifest: SkillManifest): Promise<void> {
  const file = manifestFile(skillsRoot);
  const text = JSON.stringify(Object.fromEntries(manifest), null, 2);
  // The same again is no reason for a full disk to keep the engine from starting.
  if ((await readFile(file, 'utf8').catch(() => null)) === text) return;
  await writeFileAtomicAsync(file, text);
}

export const SKILL_FILE = 'SKILL.md';

export async function exists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  );
}

export async function hasBundleFiles(folder: string, { references }: ProvisionedFiles): Promise<boolean> {
  const files = references.map((path) => resolve(folder, path));
  if (!files.every((file) => isInside(folder, file))) return false;
  const present = await Promise.all([join(folder, SKILL_FILE), ...files].map(exists));
  return present.every(Boolean);
}

/** Removes the folders of all other skills. One that is in use loses at least the file that makes it a skill. */
export async function pruneStale(
  skillsRoot: string,
  kept: { has(name: string): boolean },
  logger: Logger,
): Promise<void> {
  for (const entry of await readdir(skillsRoot, { withFileTypes: true })) {
    if (!entry.isDirectory() || kept.has(entry.name)) continue;
    const folder = join(skillsRoot, entry.name);
    await rm(join(folder, SKILL_FILE), { force: true });
    try {
      await rm(folder, { recursive: true, force: true });
      logger.info(`Removed skill "${entry.name}"; it is not in the active set`);
    } catch (error) {
      logger.warn(`Skill "${entry.name}" is off, but its folder could not be removed: ${messageOf(error)}`);
    }
  }
}

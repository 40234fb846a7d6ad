import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { isJsonObject } from '../../../contract/json-object.ts';
import { writeFileAtomicAsync } from '../../data-folder/private-files.ts';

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
export type SkillManifest = ReadonlyMap<string, ProvisionedFiles>;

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

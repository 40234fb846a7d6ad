import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { asJsonObject } from '../../../contract/json-object.ts';
import { writeFileAtomicAsync } from '../../shell/data-folder/private-files.ts';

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
  const members = Object.entries(asJsonObject(await readJson(manifestFile(skillsRoot))));
  return new Map(
    members.flatMap(([name, member]) => {
      const files = provisionedSchema.safeParse(member);
      return files.success ? [[name, files.data]] : [];
    }),
  );
}

async function readJson(file: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(file, 'utf8'));
  } catch {
    return null;
  }
}

export async function writeManifest(skillsRoot: string, manifest: SkillManifest): Promise<void> {
  await writeFileAtomicAsync(manifestFile(skillsRoot), JSON.stringify(Object.fromEntries(manifest), null, 2));
}

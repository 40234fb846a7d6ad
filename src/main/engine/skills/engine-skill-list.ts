import { asJsonObject } from '../../../contract/json-object.ts';
import { isInside } from '../../data-folder/real-place.ts';
import type { ProvisionedSkill } from './skill-folders.ts';

/** A skill as the engine lists it; without a place when it named none. */
export interface EngineSkillEntry {
  readonly name: string;
  readonly location: string;
}

export function skillEntriesOf(body: unknown): readonly EngineSkillEntry[] {
  if (!Array.isArray(body)) return [];
  return body.map(asJsonObject).flatMap(({ name, location }) => {
    if (typeof name !== 'string') return [];
    return [{ name, location: typeof location === 'string' ? location : '' }];
  });
}

/** The engine drops a skill that it doesn't accept without a word. Without a usable answer none counts as dropped. */
export function skillsTheEngineListed(
  provisioned: readonly ProvisionedSkill[],
  answer: { readonly status: number; readonly body: unknown } | null,
): { readonly kept: readonly ProvisionedSkill[]; readonly unseen: readonly string[] } {
  if (answer?.status !== 200) return { kept: provisioned, unseen: [] };
  const listed = new Set(skillEntriesOf(answer.body).map(({ name }) => name));
  return {
    kept: provisioned.filter(({ name }) => listed.has(name)),
    unseen: provisioned.filter(({ name }) => !listed.has(name)).map(({ name }) => name),
  };
}

const identityOf = ({ name, location }: EngineSkillEntry) => `${name}@${location}`;

/** The skills that the engine finds in a chat's folder and that aren't the application's. */
export function foreignSkills(
  folder: readonly EngineSkillEntry[],
  baseline: readonly EngineSkillEntry[],
  trustedRoots: readonly string[],
): readonly string[] {
  const known = new Set(baseline.map(identityOf));
  const isTrusted = ({ location }: EngineSkillEntry) =>
    location !== '' && trustedRoots.some((root) => isInside(root, location));
  return folder.filter((entry) => !known.has(identityOf(entry)) && !isTrusted(entry)).map(identityOf);
}

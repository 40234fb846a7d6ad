import type { OfferedSkill } from '../../server/skills/skill-source.ts';
import type { IsSkillEnabled, SkillHash } from './provisioned-skills.ts';

/**
 * Whether the server's offer has changed since the skills on disk were written. `seen` are the names that it offered
 * then: one of those that isn't on disk could not be written, and is no reason to try again before every turn.
 */
export function skillsOutOfDate(
  onDisk: readonly SkillHash[],
  offered: readonly OfferedSkill[],
  isEnabled: IsSkillEnabled,
  seen: ReadonlySet<string>,
): boolean {
  const allowed = new Map(
    offered.filter(({ name }) => isEnabled(name)).map(({ name, contentHash }) => [name, contentHash]),
  );
  if ([...allowed.keys()].some((name) => !seen.has(name))) return true;
  return onDisk.some(({ name, hash }) => {
    const current = allowed.get(name);
    return current === undefined || (current !== null && current !== hash);
  });
}

import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { limitRunning } from '../../../shared/limit-running.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { isInside } from '../../data-folder/real-place.ts';
import type { Logger } from '../../log/logger.ts';
import type { FetchedBundle, OfferedSkill, SkillSource } from '../../server/skills/skill-source.ts';
import type { Clock } from '../../time/clock.ts';
import type { EngineReply } from '../connection/engine-client.ts';
import { skillsTheEngineListed } from './engine-skill-list.ts';
import { prefetchBundles, provisionSkills } from './provision-skills.ts';
import {
  exists,
  hasBundleFiles,
  type IsSkillEnabled,
  type ProvisionedSkill,
  pruneStale,
  readManifest,
  recoverManifest,
  writeManifest,
} from './skill-folders.ts';
import { isSystemSkill } from './system-skills.ts';

/** Between two questions for what the server owes. */
const ASK_AGAIN_MS = 180_000;
/** So long does a turn wait for it. */
const OWED_PATIENCE_MS = 2000;

interface SkillsOnDiskDeps {
  readonly skillsRoot: string;
  readonly skillSource: SkillSource | undefined;
  readonly isEnabled: IsSkillEnabled;
  readonly clock: Pick<Clock, 'now'>;
  readonly logger: Logger;
}

/** The server's skills on disk, where the engine finds them. */
export interface SkillsOnDisk {
  /** Brings the disk in line with the server and the person's choice. Without the server, what is there stays. */
  provision(known?: { readonly isServerAway: boolean }): Promise<void>;
  /** Narrows the skills to those that the engine has taken. */
  keepListed(askSkills: () => Promise<EngineReply>): Promise<void>;
  /** What the person can pick. */
  provisioned(): readonly ProvisionedSkill[];
  /** How many provisionings have begun: a change that somebody saw before the latest is applied by it. */
  runs(): number;
  /** Whether the server's offer has changed since the skills were written, or it has given what it owed then. */
  isOutOfDate(offered: readonly OfferedSkill[]): Promise<boolean>;
  /** What was tried of an offer makes it no newer, also where it could not be written. */
  markSeen(offered: readonly OfferedSkill[]): void;
}

export function createSkillsOnDisk(deps: SkillsOnDiskDeps): SkillsOnDisk {
  const { skillsRoot, skillSource, isEnabled, clock, logger } = deps;
  // Two that write into the folder at once would leave half a skill, or a list that doesn't fit the disk.
  const inTurn = limitRunning(1);
  /** Every name that the server has offered and that was tried. */
  const seen = new Set<string>();
  /** What the server didn't give when the skills were written; its content once that has come. */
  const owed = new Map<string, FetchedBundle>();
  let askedAt = Number.NEGATIVE_INFINITY;
  let provisioned: readonly ProvisionedSkill[] = [];
  let runs = 0;

  const keepThoseOnDisk = async () => {
    provisioned = await reconcileEnabledSkills(skillsRoot, isEnabled, logger);
  };
  const provision = async (isServerAway: boolean) => {
    runs += 1;
    if (!skillSource || isServerAway) {
      await keepThoseOnDisk();
      // They are no news when the server offers them again.
      for (const { name } of provisioned) seen.add(name);
      return;
    }
    try {
      const source: SkillSource = {
        ...skillSource,
        async fetchBundle(name) {
          const bundle = await skillSource.fetchBundle(name);
          // The engine restarts for what has come: that it comes a second time isn't sure.
          return bundle === 'later' ? (owed.get(name) ?? bundle) : bundle;
        },
      };
      const result = await provisionSkills(source, skillsRoot, logger, isEnabled);
      provisioned = result.provisioned;
      owed.clear();
      for (const name of result.owed) owed.set(name, 'later');
      seen.clear();
      for (const name of result.offered) seen.add(name);
      logger.info(`Provisioned ${provisioned.length} skill(s) from the box`);
    } catch (error) {
      await keepThoseOnDisk();
      logger.warn(
        `Could not provision skills from the box; keeping ${provisioned.length} enabled on-disk skill(s): ${messageOf(error)}`,
      );
    }
  };

  const askForOwed = async (source: SkillSource, names: readonly string[]) => {
    askedAt = clock.now();
    const answers = Array.from(prefetchBundles(source, names), async ([name, pending]) => {
      const bundle = await pending;
      // The skills may have been written anew meanwhile.
      if (bundle === 'later' || !owed.has(name)) return;
      if (bundle) owed.set(name, bundle);
      else owed.delete(name);
    });
    await Promise.race([Promise.allSettled(answers), pause(OWED_PATIENCE_MS, null, { ref: false })]);
  };
  const owedHasCome = async (offered: readonly OfferedSkill[]) => {
    const names = offered.map(({ name }) => name).filter((name) => owed.has(name) && isEnabled(name));
    const hasCome = () => names.some((name) => typeof owed.get(name) === 'object');
    if (!skillSource || names.length === 0 || hasCome()) return hasCome();
    if (clock.now() - askedAt >= ASK_AGAIN_MS) await askForOwed(skillSource, names);
    return hasCome();
  };

  return {
    provision: ({ isServerAway } = { isServerAway: false }) => inTurn(() => provision(isServerAway)),
    async keepListed(askSkills) {
      if (provisioned.length === 0) return;
      const answer = await askSkills().catch((error: unknown) => {
        logger.warn('engine did not list its skills; keeping the provisioned set', { error: messageOf(error) });
        return null;
      });
      if (answer && answer.status !== 200) {
        logger.warn('engine did not list its skills; keeping the provisioned set', { status: answer.status });
      }
      const { kept, unseen } = skillsTheEngineListed(provisioned, answer);
      if (unseen.length > 0) {
        logger.warn(`Engine did not load ${unseen.length} provisioned skill(s): ${unseen.join(', ')}`);
      }
      provisioned = kept;
    },
    provisioned: () => provisioned,
    runs: () => runs,
    async isOutOfDate(offered) {
      // An older copy stands in for what is owed.
      const known = offered.map((skill) => (owed.has(skill.name) ? { ...skill, contentHash: null } : skill));
      const onDisk = await provisionedHashes(skillsRoot);
      return skillsOutOfDate(onDisk, known, isEnabled, seen) || owedHasCome(offered);
    },
    markSeen(offered) {
      for (const { name } of offered) seen.add(name);
    },
  };
}

/**
 * `seen` are the names that the server offered when the skills on disk were written: one of those that isn't on disk
 * could not be written, and is no reason to try again before every turn.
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

interface SkillHash {
  readonly name: string;
  readonly hash: string;
}

export async function provisionedHashes(skillsRoot: string): Promise<readonly SkillHash[]> {
  return Array.from(await readManifest(skillsRoot), ([name, { hash }]) => ({ name, hash }));
}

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

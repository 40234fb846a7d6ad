import { limitRunning } from '../../../shared/limit-running.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { EngineReply } from '../connection/engine-client.ts';
import { skillsTheEngineListed } from '../skills/engine-skill-list.ts';
import { provisionSkills } from '../skills/provision-skills.ts';
import { type IsSkillEnabled, type ProvisionedSkill, reconcileEnabledSkills } from '../skills/provisioned-skills.ts';
import type { SupervisorOptions } from './supervisor-options.ts';

type SkillProvisioningDeps = Pick<SupervisorOptions, 'directories' | 'skillSource' | 'logger'> & {
  readonly isEnabled: IsSkillEnabled;
};

/** The server's skills on disk, where the engine finds them. */
export interface SkillProvisioning {
  /** Brings the disk in line with the server and the person's choice. Without the server, what is there stays. */
  provision(): Promise<void>;
  /** Narrows the skills to those that the engine has taken. */
  keepListed(askSkills: () => Promise<EngineReply>): Promise<void>;
  /** What the person can pick. */
  provisioned(): readonly ProvisionedSkill[];
  /** How many provisionings have begun: a change that somebody saw before the latest is applied by it. */
  runs(): number;
  /** Every name that the server has offered and that was tried. */
  readonly seen: ReadonlySet<string>;
  markSeen(names: Iterable<string>): void;
}

export function createSkillProvisioning(deps: SkillProvisioningDeps): SkillProvisioning {
  const { skillSource, isEnabled, logger } = deps;
  const { skills: skillsRoot } = deps.directories;
  // Two that write into the folder at once would leave half a skill, or a list that doesn't fit the disk.
  const inTurn = limitRunning(1);
  const seen = new Set<string>();
  let provisioned: readonly ProvisionedSkill[] = [];
  let runs = 0;

  const provision = async () => {
    runs += 1;
    if (!skillSource) {
      provisioned = await reconcileEnabledSkills(skillsRoot, isEnabled, logger);
      return;
    }
    try {
      const result = await provisionSkills(skillSource, skillsRoot, logger, isEnabled);
      provisioned = result.provisioned;
      seen.clear();
      for (const name of result.offered) seen.add(name);
      logger.info(`Provisioned ${provisioned.length} skill(s) from the box`);
    } catch (error) {
      provisioned = await reconcileEnabledSkills(skillsRoot, isEnabled, logger);
      logger.warn(
        `Could not provision skills from the box; keeping ${provisioned.length} enabled on-disk skill(s): ${messageOf(error)}`,
      );
    }
  };

  return {
    provision: () => inTurn(provision),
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
    seen,
    markSeen(names) {
      for (const name of names) seen.add(name);
    },
  };
}

import { messageOf } from '../../../shared/message-of.ts';
import type { OfferedSkill } from '../../server/skills/skill-source.ts';
import { type IsSkillEnabled, provisionedHashes } from '../skills/provisioned-skills.ts';
import { skillsOutOfDate } from '../skills/skills-out-of-date.ts';
import type { Reprovision } from './reprovisioning.ts';
import type { SkillProvisioning } from './skill-provisioning.ts';
import type { SupervisorOptions } from './supervisor-options.ts';

/** "unchanged" also when nothing could be learnt; "busy" when another chat's answer keeps the change from being applied. */
export type SyncVerdict = 'unchanged' | 'busy' | 'failed' | 'synced';

interface SkillSyncDeps {
  readonly options: Pick<SupervisorOptions, 'directories' | 'skillSource' | 'logger'>;
  readonly disposal: AbortSignal;
  readonly isEnabled: IsSkillEnabled;
  readonly skills: SkillProvisioning;
  documentToolsStale(): Promise<boolean>;
  readonly reprovision: Reprovision;
}

/** Looks before a turn whether the engine still has the skills and document tools that the person may use. */
export async function syncSkills(deps: SkillSyncDeps, mayRestart: boolean): Promise<SyncVerdict> {
  const { options, disposal, isEnabled, skills, reprovision } = deps;
  const { skillSource, directories, logger } = options;
  if (disposal.aborted) return 'unchanged';

  const toolsStale = await deps.documentToolsStale();
  const offered = await skillSource?.listOffered().catch((error: unknown) => {
    logger.warn(`Could not check the skill set with the box: ${messageOf(error)}`);
  });
  if (!toolsStale) {
    if (!offered) return 'unchanged';
    const onDisk = await provisionedHashes(directories.skills);
    if (!skillsOutOfDate(onDisk, offered, isEnabled, skills.seen)) return 'unchanged';
  }
  if (!mayRestart) {
    logger.warn('engine: the skill set changed, but another turn is running; holding off');
    return 'busy';
  }

  logger.info('engine: the skill set changed, re-provisioning before the turn');
  const runsBefore = skills.runs();
  try {
    await reprovision(() => skills.runs() === runsBefore);
    return 'synced';
  } catch (error) {
    logger.error(`engine: could not apply the skill set change: ${messageOf(error)}`);
    return 'failed';
  } finally {
    // A skill that can't be written must not be tried again before every turn.
    skills.markSeen((offered ?? []).map(({ name }: OfferedSkill) => name));
  }
}

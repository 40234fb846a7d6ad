import { limitRunning } from '../../../shared/limit-running.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { refusal } from '../../../shared/result.ts';
import { readCatalogModels } from '../configuration/catalog.ts';
import { renderEngineModels } from '../configuration/engine-models.ts';
import type { SkillsOnDisk } from '../skills/provisioned-skills.ts';
import { readDocumentTools, sameDocumentTools } from './document-tools.ts';
import type { EngineStarter } from './engine-starter.ts';
import type { EngineWorkspace, WrittenModels } from './engine-workspace.ts';
import type { SupervisorOptions } from './supervisor-options.ts';

/** "unchanged" also when nothing could be learnt; "busy" when another chat's answer keeps the change from being applied. */
export type SyncVerdict = 'unchanged' | 'busy' | 'failed' | 'synced';
/** "unreachable" and "unlisted" for a model that is new to the engine: the server didn't answer, or doesn't know it. */
export type ModelVerdict = SyncVerdict | 'unreachable' | 'unlisted';

interface EngineChangesDeps {
  readonly options: SupervisorOptions;
  readonly disposal: AbortSignal;
  readonly starter: Pick<EngineStarter, 'settled' | 'restart'>;
  readonly workspace: Pick<EngineWorkspace, 'written'>;
  readonly models: WrittenModels;
  readonly skills: SkillsOnDisk;
  isRunning(): boolean;
  untilIdle(): Promise<void>;
}

/** Makes the engine take up what has changed: it reads skills, models and the choice of tools only when it starts. */
export interface EngineChanges {
  /** Applies what the person has switched on and off. */
  reprovisionSkills(): Promise<void>;
  /** Looks before a turn whether the engine still has the skills and document tools that the person may use. */
  syncSkills(mayRestart: boolean): Promise<SyncVerdict>;
  /** Looks before a turn whether the engine still sends its model what that model accepts now. */
  syncModel(modelID: string, mayRestart: boolean): Promise<ModelVerdict>;
  documentToolsStale(): Promise<boolean>;
}

export function createEngineChanges(deps: EngineChangesDeps): EngineChanges {
  const { options, disposal, starter, workspace, models, skills, isRunning } = deps;
  const { skillSource, logger } = options;
  const inTurn = limitRunning(1);

  /** The running turns end first. Somebody before may have brought the change already: `stillNeeded` is asked then. */
  const apply = async (stillNeeded: () => boolean) => {
    disposal.throwIfAborted();
    await inTurn(async () => {
      await starter.settled();
      if (disposal.aborted || !stillNeeded()) return;
      if (!isRunning()) return skills.provision();
      await deps.untilIdle();
      if (!disposal.aborted) await starter.restart();
    });
  };

  const documentToolsStale = async () => {
    const written = workspace.written();
    if (!isRunning() || written === null) return false;
    return !sameDocumentTools(await readDocumentTools(options), written.documentTools);
  };

  return {
    reprovisionSkills: () => apply(() => true),
    documentToolsStale,

    async syncSkills(mayRestart) {
      if (disposal.aborted) return 'unchanged';
      const toolsStale = await documentToolsStale();
      const offered = await skillSource?.listOffered().catch((error: unknown) => {
        logger.warn(`Could not check the skill set with the box: ${messageOf(error)}`);
      });
      if (!toolsStale && !(offered && (await skills.isOutOfDate(offered)))) return 'unchanged';
      if (!mayRestart) {
        logger.warn('engine: the skill set changed, but another turn is running; holding off');
        return 'busy';
      }

      logger.info('engine: the skill set changed, re-provisioning before the turn');
      const runsBefore = skills.runs();
      try {
        await apply(() => skills.runs() === runsBefore);
        return 'synced';
      } catch (error) {
        logger.error(`engine: could not apply the skill set change: ${messageOf(error)}`);
        return 'failed';
      } finally {
        // A skill that can't be written must not be tried again before every turn.
        skills.markSeen(offered ?? []);
      }
    },

    async syncModel(modelID, mayRestart) {
      if (disposal.aborted) return 'unchanged';
      if (!isRunning()) {
        logger.info('engine: not running; the next start reads model inputs from the catalog');
        return 'unchanged';
      }

      const isKnown = models.knows(modelID);
      const catalog = await readCatalogModels(() => options.readCatalog()).catch((error) => refusal(messageOf(error)));
      if (!catalog.ok) {
        if (isKnown) logger.warn(`engine: could not read the model catalog; sending the turn as is: ${catalog.reason}`);
        else logger.warn(`engine: no catalog to check a model new to the engine: ${catalog.reason}`);
        return isKnown ? 'unchanged' : 'unreachable';
      }
      const wanted = renderEngineModels(catalog.value)[modelID];
      if (!wanted) {
        if (isKnown) logger.warn('engine: the catalog does not list the chosen model; sending the turn as is');
        else logger.warn('engine: neither the engine nor the catalog knows the chosen model');
        return isKnown ? 'unchanged' : 'unlisted';
      }
      if (models.runsWith(modelID, wanted)) return 'unchanged';
      if (!mayRestart) {
        logger.warn('engine: model inputs changed, but another turn is running; holding off');
        return 'busy';
      }

      logger.info('engine: model inputs changed, restarting before the turn');
      try {
        await apply(() => !models.runsWith(modelID, wanted));
        return 'synced';
      } catch (error) {
        logger.error(`engine: could not apply the model inputs: ${messageOf(error)}`);
        return 'failed';
      }
    },
  };
}

/*
 * Compares, before a turn, the inputs the engine was started with against those the catalog names
 * now, and restarts the engine if they differ. The verdict tells the caller whether the turn can
 * go ahead. Trouble with the catalog doesn't hold up a model the engine already has; only one that
 * is new to it gets "unreachable" or "unlisted".
 */
import { messageOf } from '../../../shared/message-of.ts';
import { refusal } from '../../../shared/result.ts';
import { readCatalogModels } from '../configuration/catalog.ts';
import { renderEngineModels } from '../configuration/engine-models.ts';
import type { Reprovision } from './reprovisioning.ts';
import type { SyncVerdict } from './skill-sync.ts';
import type { SupervisorOptions } from './supervisor-options.ts';
import type { WrittenModels } from './written-models.ts';

/** "unreachable" and "unlisted" for a model that is new to the engine: the server didn't answer, or doesn't know it. */
export type ModelVerdict = SyncVerdict | 'unreachable' | 'unlisted';

interface ModelSyncDeps {
  readonly options: Pick<SupervisorOptions, 'readCatalog' | 'logger'>;
  readonly disposal: AbortSignal;
  readonly models: WrittenModels;
  isRunning(): boolean;
  readonly reprovision: Reprovision;
}

/** Looks before a turn whether the engine still sends its model what that model accepts now. */
export async function syncModel(deps: ModelSyncDeps, modelID: string, mayRestart: boolean): Promise<ModelVerdict> {
  const { options, disposal, models, reprovision } = deps;
  const { logger } = options;
  if (disposal.aborted) return 'unchanged';
  // Nothing to compare yet: the start to come reads the catalog itself.
  if (!deps.isRunning()) {
    logger.info('engine: not running; the next start reads model inputs from the catalog');
    return 'unchanged';
  }

  // Taken before the catalog is awaited, so both failure branches below judge by the same answer.
  const isKnown = models.knows(modelID);
  const catalog = await readCatalogModels(() => options.readCatalog()).catch((error) => refusal(messageOf(error)));
  if (!catalog.ok) {
    if (isKnown) logger.warn(`engine: could not read the model catalog; sending the turn as is: ${catalog.reason}`);
    else logger.warn(`engine: no catalog to check a model new to the engine: ${catalog.reason}`);
    return isKnown ? 'unchanged' : 'unreachable';
  }
  // Rendered the same way as for a configuration, so that the two sides can be compared field by
  // field.
  const wanted = renderEngineModels(catalog.value)[modelID];
  if (!wanted) {
    if (isKnown) logger.warn('engine: the catalog does not list the chosen model; sending the turn as is');
    else logger.warn('engine: neither the engine nor the catalog knows the chosen model');
    return isKnown ? 'unchanged' : 'unlisted';
  }
  if (models.runsWith(modelID, wanted)) return 'unchanged';
  // A restart would break off the other turn, so the difference stays until a later call.
  if (!mayRestart) {
    logger.warn('engine: model inputs changed, but another turn is running; holding off');
    return 'busy';
  }

  logger.info('engine: model inputs changed, restarting before the turn');
  try {
    // Handed over as a question, not as a result, so that it can be asked again when the restart's
    // turn comes; another call may have brought the same inputs by then.
    await reprovision(() => !models.runsWith(modelID, wanted));
    return 'synced';
  } catch (error) {
    logger.error(`engine: could not apply the model inputs: ${messageOf(error)}`);
    return 'failed';
  }
}

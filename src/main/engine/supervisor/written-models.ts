import { ENGINE_PROVIDER_ID, type EngineModel, sameModelInputs } from '../configuration/engine-models.ts';
import type { EngineWorkspace } from './engine-workspace.ts';

/** What the engine knows of the models, answered without asking anybody. */
export interface WrittenModels {
  runsWith(modelID: string, wanted: EngineModel): boolean;
  /** Yes as long as the engine has never been started: its first start reads the catalog. */
  knows(modelID: string): boolean;
  seesImages(modelID: string): boolean;
  entries(): readonly { readonly id: string; readonly name: string }[];
}

export function writtenModels(workspace: Pick<EngineWorkspace, 'written'>, isRunning: () => boolean): WrittenModels {
  const table = () => workspace.written()?.config.provider[ENGINE_PROVIDER_ID].models ?? null;
  const entry = (modelID: string) => {
    const models = table();
    return models && Object.hasOwn(models, modelID) ? models[modelID] : undefined;
  };
  return {
    runsWith(modelID, wanted) {
      const written = entry(modelID);
      return isRunning() && written !== undefined && sameModelInputs(written, wanted);
    },
    knows: (modelID) => table() === null || entry(modelID) !== undefined,
    seesImages: (modelID) => entry(modelID)?.modalities.input.includes('image') ?? false,
    entries: () => Object.entries(table() ?? {}).map(([id, { name }]) => ({ id, name })),
  };
}

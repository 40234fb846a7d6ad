import type { CatalogModel } from '../../../shared/catalog-model.ts';
import { engineModelLimit, type ModelLimit } from '../../../shared/model-limit.ts';

/** The only provider that the engine knows; named with every prompt. */
export const ENGINE_PROVIDER_ID = 'orvanta';

/** A model as the engine's configuration describes it. */
export interface EngineModel {
  readonly name: string;
  readonly modalities: { readonly input: readonly ModelInput[]; readonly output: readonly ['text'] };
  readonly reasoning?: true;
  readonly limit?: ModelLimit;
}
type ModelInput = 'text' | 'image' | 'pdf';

/** By the model's id. */
export type EngineModels = Readonly<Record<string, EngineModel>>;

export function renderEngineModels(catalog: readonly CatalogModel[]): EngineModels {
  return Object.fromEntries(catalog.map((model) => [model.id, renderModel(model)]));
}

function renderModel(model: CatalogModel): EngineModel {
  const input: ModelInput[] = ['text'];
  if (model.acceptsImage) input.push('image');
  if (model.acceptsPdf) input.push('pdf');
  const limit = engineModelLimit(model);
  return {
    name: model.name,
    modalities: { input, output: ['text'] },
    ...(model.reasoning && { reasoning: true }),
    ...(limit && { limit }),
  };
}

/** Whether the engine can go on with what it knows of a model. */
export function sameModelInputs(written: EngineModel, wanted: EngineModel): boolean {
  const inputsOf = ({ modalities, reasoning, limit }: EngineModel) =>
    JSON.stringify([modalities.input.toSorted(), reasoning, limit?.context, limit?.output]);
  return inputsOf(written) === inputsOf(wanted);
}

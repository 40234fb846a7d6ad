/*
 * Defines what the box stores about a model and decides which models a person gets. Models are
 * catalogue entries, while providers are rows of their own table, joined here by providerId. A
 * model reaches a person only if its kind fits, its provider is on and the person has at least one
 * source of access to it.
 */
import type { modelKindValues, UpstreamRouting } from '../../../src/contract/models.ts';
import { accessOf } from '../access/access-of.ts';
import { openCatalogue } from '../access/catalogue.ts';
import type { BoxDatabase } from '../storage/box-database.ts';

export interface ModelDetails {
  readonly description: string | null;
  readonly providerId: string;
  readonly providerModelId: string;
  readonly kind: (typeof modelKindValues)[number];
  readonly isDefault: boolean;
  readonly acceptsImage: boolean;
  readonly acceptsPdf: boolean;
  readonly contextWindow: number | null;
  readonly maxOutputTokens: number | null;
  readonly routing?: UpstreamRouting | null;
}

export const openModels = (database: BoxDatabase) => openCatalogue<ModelDetails>(database, 'models');

/** The models of one kind that a person may use. */
export function modelsFor(database: BoxDatabase, personId: string, kind: ModelDetails['kind']) {
  const sourcesOf = accessOf(database, personId);
  // Read once for the whole list, not once for each model.
  const isOn = workingProviders(database);
  return openModels(database)
    .all()
    .filter((model) => model.details.kind === kind && isOn(model.details) && sourcesOf(model).length > 0);
}

export const providersOf = (database: BoxDatabase) =>
  database.all<{ id: string; name: string; enabled: number }>('SELECT * FROM providers ORDER BY rowid');

/** Tells whether the provider of a model is on. */
export function workingProviders(database: BoxDatabase): (model: ModelDetails) => boolean {
  // Holds the ids of providers that are on, as they were at this call. A providerId without a row
  // counts as off, too.
  const working = new Set(providersOf(database).flatMap(({ id, enabled }) => (enabled ? [id] : [])));
  return ({ providerId }) => working.has(providerId);
}

/** The provider that every box has: this machine itself. */
export const PRACTICE_PROVIDER = { id: 'practice', name: 'Этот компьютер' };

/**
 * Also the base that example models spread and then override. Routing is left out, which its type
 * allows.
 */
export const PRACTICE_MODEL: ModelDetails = {
  description: 'Отвечает на этом компьютере по простым правилам',
  providerId: PRACTICE_PROVIDER.id,
  providerModelId: 'practice',
  kind: 'chat',
  isDefault: false,
  acceptsImage: false,
  acceptsPdf: false,
  contextWindow: 128_000,
  maxOutputTokens: 16_000,
};

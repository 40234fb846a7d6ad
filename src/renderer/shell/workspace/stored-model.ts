import type { CatalogModel } from '../../../shared/catalog-model.ts';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import { readStored, writeStored } from '../../state/stored-text.ts';

const LATEST_KEY = 'orvanta.model';
const keyOf = (sessionID: string) => `${LATEST_KEY}.${sessionID}`;

/** The model that the person has chosen for a chat, or else the one chosen last. */
export function readStoredModel(sessionID: string | null = null): string | null {
  const own = sessionID === null ? null : readStored(keyOf(sessionID));
  return own ?? readStored(LATEST_KEY);
}

export function storeModel(sessionID: string | null, modelID: string): void {
  writeStored(LATEST_KEY, modelID);
  if (sessionID !== null) writeStored(keyOf(sessionID), modelID);
}

const NAMES_KEY = 'orvanta.model-names';

export function storeModelNames(models: readonly CatalogModel[]): void {
  writeStored(NAMES_KEY, JSON.stringify(Object.fromEntries(models.map(({ id, name }) => [id, name]))));
}

/** What the server called a model when it last told of its models. */
export function storedModelName(modelID: string): string | null {
  const name = jsonObjectIn(readStored(NAMES_KEY) ?? '')?.[modelID];
  return typeof name === 'string' ? name : null;
}

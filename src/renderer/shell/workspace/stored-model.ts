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

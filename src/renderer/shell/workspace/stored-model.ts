const LATEST_KEY = 'orvanta.model';
const keyOf = (sessionID: string) => `${LATEST_KEY}.${sessionID}`;

/** The model that the person has chosen for a chat, or else the one chosen last. */
export function readStoredModel(sessionID: string | null = null): string | null {
  try {
    const own = sessionID === null ? null : localStorage.getItem(keyOf(sessionID));
    return own ?? localStorage.getItem(LATEST_KEY);
  } catch {
    return null;
  }
}

export function storeModel(sessionID: string | null, modelID: string): void {
  try {
    localStorage.setItem(LATEST_KEY, modelID);
    if (sessionID !== null) localStorage.setItem(keyOf(sessionID), modelID);
  } catch {
    // A full storage costs the choice, not the chat.
  }
}

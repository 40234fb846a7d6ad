/** Whether the agent works without asking («Авто») or has the person decide («Ручной»). */
export type PermissionMode = 'auto' | 'ask-edits';

export const DEFAULT_PERMISSION_MODE: PermissionMode = 'ask-edits';

const keyOf = (sessionID: string) => `orvanta.permission-mode.${sessionID}`;

/** The mode that the person has chosen for a chat. */
export function readStoredMode(sessionID: string | null): PermissionMode {
  if (!sessionID) return DEFAULT_PERMISSION_MODE;
  try {
    return localStorage.getItem(keyOf(sessionID)) === 'auto' ? 'auto' : DEFAULT_PERMISSION_MODE;
  } catch {
    return DEFAULT_PERMISSION_MODE;
  }
}

export function storeMode(sessionID: string | null, mode: PermissionMode): void {
  if (!sessionID) return;
  try {
    localStorage.setItem(keyOf(sessionID), mode);
  } catch {
    // A full storage costs the choice, not the chat.
  }
}

import { readStored, writeStored } from '../state/stored-text.ts';

/** Whether the agent works without asking («Авто») or has the person decide («Ручной»). */
export type PermissionMode = 'auto' | 'ask-edits';

export const DEFAULT_PERMISSION_MODE: PermissionMode = 'ask-edits';

const keyOf = (sessionID: string) => `orvanta.permission-mode.${sessionID}`;

/** The mode that the person has chosen for a chat. */
export function readStoredMode(sessionID: string | null): PermissionMode {
  return sessionID && readStored(keyOf(sessionID)) === 'auto' ? 'auto' : DEFAULT_PERMISSION_MODE;
}

export function storeMode(sessionID: string | null, mode: PermissionMode): void {
  if (sessionID) writeStored(keyOf(sessionID), mode);
}

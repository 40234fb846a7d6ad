import { readStored, writeStored } from '../../state/stored-text.ts';

const keyOf = (sessionID: string) => `orvanta.continued.${sessionID}`;

/** The chat has the name of one from another device, and nothing of what was said there. */
export function rememberContinued(sessionID: string): void {
  writeStored(keyOf(sessionID), 'true');
}

export const isContinued = (sessionID: string): boolean => readStored(keyOf(sessionID)) !== null;

import { ownEntry } from '../../../contract/json-object.ts';

const SPECIAL_KINDS: Readonly<Record<string, string>> = { transcription: 'транскрипция' };

/** What a model is for, unless people chat with it as with most. */
export const specialKind = (kind: string | null): string | null =>
  kind === null || kind === 'chat' ? null : (ownEntry(SPECIAL_KINDS, kind) ?? kind);

import { textOf } from './engine-record.ts';
import { type HistoryEntry, isPersonMessage, readHistory } from './read-history.ts';

export interface EngineMessageRef {
  readonly id: string;
  /** `engine` for what the engine says to itself in the person's place. */
  readonly role: string;
}

/** The engine's messages as they stand in the conversation. */
export function engineMessageOrder(entries: readonly unknown[]): readonly EngineMessageRef[] {
  return readHistory(entries).flatMap((entry) => {
    const id = textOf(entry.info.id);
    const role = roleOf(entry);
    return id && role !== null ? [{ id, role }] : [];
  });
}

const roleOf = ({ kind, info }: HistoryEntry) =>
  kind === 'prompt' || kind === 'repeated' ? 'engine' : textOf(info.role);

/** Of the messages that the chat shows as the person's, notes among them. */
export function userMessageIds(entries: readonly unknown[]): readonly string[] {
  return readHistory(entries).flatMap((entry) => (isPersonMessage(entry) && textOf(entry.info.id)) || []);
}

import { isJsonObject, type JsonObject } from '../contract/json-object.ts';

/** In the metadata of a text that the application says in a chat: its kind, and what is shown in its place. */
export const NOTE_KIND_MARK = 'orvantaNote';
export const NOTE_LABEL_MARK = 'orvantaNoteLabel';

/**
 * In the metadata of what the person typed: the id that their message has had from its first letter on. It is unique within
 * the chat; a branch has those of its source.
 */
export const MESSAGE_ID_MARK = 'orvantaMessage';

/** Beside it: when the person sent the message, before its files were ready; in milliseconds since the epoch. */
export const ASKED_AT_MARK = 'orvantaAskedAt';

/** In the metadata of a message's text: the files that stayed behind, each with the reason. */
export const LEFT_OUT_MARK = 'orvantaLeftOut';

/** Null for a message that the engine alone has named, also where it has lost the mark. */
export function typedIdIn(parts: readonly JsonObject[]): string | null {
  return markIn(parts, MESSAGE_ID_MARK);
}

export function isNote(parts: readonly JsonObject[]): boolean {
  return markIn(parts, NOTE_KIND_MARK) !== null;
}

function markIn(parts: readonly JsonObject[], mark: string): string | null {
  for (const { type, metadata } of parts) {
    const value = type === 'text' && isJsonObject(metadata) ? metadata[mark] : null;
    if (typeof value === 'string' && value !== '') return value;
  }
  return null;
}

import { asJsonObject } from '../../../contract/json-object.ts';
import type { SessionRef } from '../../../shared/chat-session.ts';

/** The operation is given a text, whatever the page sends. */
export const withText =
  <Answer>(operation: (text: string) => Answer) =>
  (value: unknown): Answer =>
    operation(String(value));

/** An absent value is the empty text. */
export const textOrEmpty = (value: unknown): string => String(value ?? '');

export const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);

export function sessionRef(payload: unknown): SessionRef {
  const { sessionID, directory } = asJsonObject(payload);
  return { sessionID: textOrEmpty(sessionID), directory: textOrEmpty(directory) };
}

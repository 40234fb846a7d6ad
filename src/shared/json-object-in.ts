import { isJsonObject, type JsonObject } from '../contract/json-object.ts';

/** The record that a text holds as JSON; null when it holds anything else. */
export function jsonObjectIn(text: string): JsonObject | null {
  try {
    const value: unknown = JSON.parse(text);
    return isJsonObject(value) ? value : null;
  } catch {
    return null;
  }
}

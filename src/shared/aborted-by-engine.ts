import { isJsonObject, type JsonObject } from '../contract/json-object.ts';

/** The engine ended the turn because it was asked to stop, which is no failure. */
export function abortedByEngine({ error }: Readonly<JsonObject>): boolean {
  return isJsonObject(error) && error.name === 'MessageAbortedError';
}

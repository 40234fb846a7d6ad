import { asJsonObject, isJsonObject } from '../../../contract/json-object.ts';
import type { EngineClient, EngineRequest } from '../connection/engine-client.ts';
import { carriesEngineRules } from './folder-rules.ts';

/** Asks for the conversations of one folder in which a turn is running. */
export function statusRequest(directory: string | null): EngineRequest {
  return { method: 'GET', path: '/session/status', ...(directory !== null && { query: { directory } }) };
}

/** Reads the answer, in which those that rest may be missing. */
export function isBusyIn(statuses: unknown, sessionID: string): boolean {
  const status = asJsonObject(statuses)[sessionID];
  return isJsonObject(status) && status.type !== 'idle';
}

/** Yes also where the engine doesn't tell, or must not be asked: it loads the rules of every folder that is named to it. */
export async function mayBeBusy(client: EngineClient, sessionID: string, directory: string | null): Promise<boolean> {
  if (directory !== null && (await carriesEngineRules(directory, true))) return true;
  const { status, body } = await client.request(statusRequest(directory));
  return status !== 200 || isBusyIn(body, sessionID);
}

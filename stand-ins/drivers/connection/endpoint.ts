/*
 * Finds the program's data folder on each platform, and in it the file that says where the hub
 * listens.
 */
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import {
  DRIVER_PROTOCOL,
  ENDPOINT_FILE_NAME,
  endpointSchema,
  HUB_FOLDER_NAME,
} from '../../../src/contract/document-driver.ts';

/** Where Orvanta keeps its data. */
export function programFolder({ env, platform } = process): string {
  // The explicit setting goes before every platform's own place; a relative path counts from the
  // working directory.
  if (env.ORVANTA_DATA_DIR) return resolve(env.ORVANTA_DATA_DIR);
  const home = homedir();
  if (platform === 'win32') return join(env.APPDATA ?? join(home, 'AppData/Roaming'), 'Orvanta');
  if (platform === 'darwin') return join(home, 'Library/Application Support/Orvanta');
  // An empty XDG_DATA_HOME counts as unset.
  return join(env.XDG_DATA_HOME || join(home, '.local/share'), 'Orvanta');
}

/** Where the program listens for drivers; null while it doesn't run, or speaks another protocol. */
export async function findHub(folder: string): Promise<string | null> {
  try {
    const written = await readFile(join(folder, HUB_FOLDER_NAME, ENDPOINT_FILE_NAME), 'utf8');
    const { protocol, address } = endpointSchema.parse(JSON.parse(written));
    return protocol === DRIVER_PROTOCOL ? address : null;
  } catch {
    // An absent file, broken JSON and content that doesn't fit the schema all count as a program
    // that isn't running. The caller just looks again later.
    return null;
  }
}

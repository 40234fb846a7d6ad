import { stat } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';

const EXISTING_FOLDERS_MAX = 200;
const FOLDER_STAT_TIMEOUT_MS = 1500;

/** Of a list from the interface, the local paths that are folders now. */
export async function existingFolders(list: unknown): Promise<string[]> {
  if (!Array.isArray(list)) return [];
  const paths = list.filter((path) => isLocalPath(path)).slice(0, EXISTING_FOLDERS_MAX);
  const found = await Promise.all(paths.map((path) => isFolder(path)));
  return paths.filter((_, index) => found[index]);
}

/** A disk that doesn't answer soon counts as absent. */
function isFolder(path: string): Promise<boolean> {
  const found = stat(path).then(
    (status) => status.isDirectory(),
    () => false,
  );
  return Promise.race([found, pause(FOLDER_STAT_TIMEOUT_MS, false, { ref: false })]);
}

/** Looking at a network path would already sign in to the computer that it names. */
export function isLocalPath(path: unknown, platform = process.platform): path is string {
  if (typeof path !== 'string' || /^(?:\\\\|\/\/)/.test(path)) return false;
  return platform === 'win32' ? /^[a-z]:[\\/](?!.*[\\/]{2})(?![\\/])/is.test(path) : path.startsWith('/');
}

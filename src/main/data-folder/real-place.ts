import { realpathSync } from 'node:fs';
import { realpath } from 'node:fs/promises';
import { posix, sep, win32 } from 'node:path';

/**
 * The real path behind a path of which the end may not exist yet: links are followed as far as there is something to
 * follow. Never fails.
 */
export function resolveDeepest(path: string, platform: NodeJS.Platform = process.platform): string {
  const { resolve, dirname, basename, join } = pathRules(platform);
  const absolute = resolve(path);
  const missing: string[] = [];
  for (let existing = absolute; ; existing = dirname(existing)) {
    try {
      return join(realpathSync.native(existing), ...missing);
    } catch {
      if (dirname(existing) === existing) return absolute;
      missing.unshift(basename(existing));
    }
  }
}

/** The same without holding the process up, for places that may answer late or never. */
export async function resolveDeepestAsync(path: string): Promise<string> {
  const { resolve, dirname, basename, join } = pathRules(process.platform);
  const absolute = resolve(path);
  const missing: string[] = [];
  for (let existing = absolute; ; existing = dirname(existing)) {
    try {
      return join(await realpath(existing), ...missing);
    } catch {
      if (dirname(existing) === existing) return absolute;
      missing.unshift(basename(existing));
    }
  }
}

export const pathRules = (platform: NodeJS.Platform) => (platform === 'win32' ? win32 : posix);

/** Equal for two spellings of one folder. Doesn't hold the process up: the folder may lie on a machine that is away. */
export const placeOf = async (directory: string): Promise<string> => comparable(await resolveDeepestAsync(directory));

/** Where the system ignores case, so do comparisons. */
export const comparable = (path: string): string => (process.platform === 'win32' ? path.toLowerCase() : path);

/** Of real paths. The root of a disk is the one folder that ends with the separator by itself. */
export const liesWithin = (realBase: string, realTarget: string): boolean =>
  realTarget !== realBase && realTarget.startsWith(realBase.endsWith(sep) ? realBase : realBase + sep);

/** The same of paths as they are written, with any spelling of them. */
export function isInside(folder: string, path: string, rules = pathRules(process.platform)): boolean {
  const way = rules.relative(folder, path);
  return way !== '' && way !== '..' && !way.startsWith(`..${rules.sep}`) && !rules.isAbsolute(way);
}

/** Whether a folder is one of those that the application keeps for its chats. */
export async function isSandbox(chatsRoot: string, directory: string): Promise<boolean> {
  return liesWithin(await placeOf(chatsRoot), await placeOf(directory));
}

import { realpathSync } from 'node:fs';
import { realpath } from 'node:fs/promises';
import { posix, win32 } from 'node:path';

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

import { posix } from 'node:path';

/** The engine searches files with this program. */
export const ripgrepFileName = (platform: NodeJS.Platform) => (platform === 'win32' ? 'rg.exe' : 'rg');

/** Whether the folder may stand in the engine's search path: one that is relative, or would split it, may not. */
export function ripgrepDirAccepted(dir: string, platform: NodeJS.Platform): boolean {
  if (platform === 'win32') return /^(?:[a-z]:\\|\\\\)[^;]*$/i.test(dir);
  return posix.isAbsolute(dir) && !dir.includes(':');
}

import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { ripgrepDirAccepted, ripgrepFileName } from '../workspace/ripgrep-folder.ts';
import type { SupervisorOptions } from './supervisor-options.ts';

type RipgrepCheckDeps = Pick<SupervisorOptions, 'binary' | 'platform' | 'logger' | 'reportError'>;

/**
 * Makes a broken installation visible. Without its own search program the engine starts all the same, and fetches one at
 * its first file search, which a closed network lets stall.
 */
export function checkRipgrep({ binary: { ripgrepDir }, platform, logger, reportError }: RipgrepCheckDeps): void {
  const trouble = ripgrepTrouble(ripgrepDir, platform);
  if (trouble === null) return;
  logger.error(`${trouble}; the engine will try to download it on the first file search: ${ripgrepDir}`);
  reportError?.(trouble, { ripgrepDir });
}

function ripgrepTrouble(folder: string, platform: NodeJS.Platform): string | null {
  if (!ripgrepDirAccepted(folder, platform)) {
    return 'Bundled ripgrep folder is kept off the engine PATH: it would split PATH or is relative';
  }
  return existsSync(join(folder, ripgrepFileName(platform))) ? null : 'Bundled ripgrep is missing';
}

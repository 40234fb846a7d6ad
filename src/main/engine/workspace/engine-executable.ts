import { existsSync } from 'node:fs';
import { join, posix } from 'node:path';
import { pathRules } from '../../data-folder/real-place.ts';
import type { LogFields, Logger } from '../../log/logger.ts';
import { ENGINE_PROGRAM } from '../engine-names.ts';
import { installedPackage } from './installed-package.ts';

export interface EngineExecutable {
  readonly path: string;
  /** A developer named the program. */
  readonly overrideActive: boolean;
  /** The folder of the search program that the engine needs. */
  readonly ripgrepDir: string;
}

interface EngineExecutableInput {
  readonly packaged: boolean;
  readonly resourcesPath: string;
  /** Counts in development runs only. */
  readonly overridePath?: string | undefined;
  readonly platform?: NodeJS.Platform;
  readonly arch?: string;
}

/** Never fails: whether the programs are there shows when they are needed. */
export function resolveEngineBinary(input: EngineExecutableInput): EngineExecutable {
  const { packaged, resourcesPath, overridePath, platform = process.platform, arch = process.arch } = input;
  const rules = pathRules(platform);
  const ripgrepDir = (packaged ? null : developmentRipgrep(platform, arch)) ?? rules.join(resourcesPath, 'ripgrep');
  if (!packaged && overridePath) return { path: rules.resolve(overridePath), overrideActive: true, ripgrepDir };
  const fileName = platform === 'win32' ? `${ENGINE_PROGRAM}.exe` : ENGINE_PROGRAM;
  return { path: rules.join(resourcesPath, fileName), overrideActive: false, ripgrepDir };
}

function developmentRipgrep(platform: NodeJS.Platform, arch: string): string | null {
  const folder = installedPackage(`@vscode/ripgrep-${platform}-${arch}`, import.meta.url);
  return folder && join(folder, 'bin');
}

interface RipgrepCheckDeps {
  readonly binary: EngineExecutable;
  readonly platform: NodeJS.Platform;
  reportError?(message: string, context: LogFields): void;
  readonly logger: Logger;
}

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

/** The engine searches files with this program. */
export const ripgrepFileName = (platform: NodeJS.Platform) => (platform === 'win32' ? 'rg.exe' : 'rg');

/** Whether the folder may stand in the engine's search path: one that is relative, or would split it, may not. */
export function ripgrepDirAccepted(dir: string, platform: NodeJS.Platform): boolean {
  if (platform === 'win32') return /^(?:[a-z]:\\|\\\\)[^;]*$/i.test(dir);
  return posix.isAbsolute(dir) && !dir.includes(':');
}

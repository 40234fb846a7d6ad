import { join } from 'node:path';
import { pathRules } from '../../data-folder/real-place.ts';
import { ENGINE_PROGRAM } from '../engine-names.ts';
import { installedPackage } from './installed-package.ts';

export interface EngineExecutable {
  readonly path: string;
  /** A developer named the program. */
  readonly overrideActive: boolean;
  /** The folder of the search program that the engine needs. */
  readonly ripgrepDir: string;
}

export interface EngineExecutableInput {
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

import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import {
  ENGINE_RULE_DIRECTORY,
  isEngineInstructionFile,
  isEngineRuleDirectory,
  isEngineRuleFile,
} from '../../../contract/guarded-names.ts';

/** Within the rule folder: the engine runs what lies there. */
const PLUGIN_DIRS = ['plugin', 'plugins'];

export async function folderPluginPaths(directory: string): Promise<readonly string[]> {
  if (directory === '') return [];
  const paths = PLUGIN_DIRS.map((name) => join(directory, ENGINE_RULE_DIRECTORY, name));
  const present = await Promise.all(paths.map(isPresent));
  return paths.filter((_, index) => present[index]);
}

/** The entries by which a folder changes how the agent works there; a folder that can't be read shows the engine none. */
export async function ownRuleFiles(directory: string): Promise<readonly string[]> {
  if (directory === '') return [];
  const names = await readdir(directory).catch((): string[] => []);
  return names.filter(isRule).map((name) => join(directory, name));
}

/**
 * Whether the engine must not even be told of the folder, since it loads what lies there. In a chat's own folder that is
 * every rule, for nobody but the agent could have written it; about a person's folder the folder check decides.
 */
export async function carriesEngineRules(directory: string, ownFolder: boolean): Promise<boolean> {
  if ((await folderPluginPaths(directory)).length > 0) return true;
  return ownFolder && (await ownRuleFiles(directory)).length > 0;
}

const isRule = (name: string) => isEngineRuleFile(name) || isEngineInstructionFile(name) || isEngineRuleDirectory(name);

/** Also a link that leads nowhere yet. */
const isPresent = (path: string) =>
  lstat(path).then(
    () => true,
    () => false,
  );

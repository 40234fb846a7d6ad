import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import {
  ENGINE_RULE_DIRECTORY,
  isEngineInstructionFile,
  isEngineRuleDirectory,
  isEngineRuleFile,
  isGuardedName,
} from '../../contract/guarded-names.ts';
import { isSandbox } from './is-sandbox.ts';

const PLUGIN_FOLDERS = ['plugin', 'plugins'];

/**
 * Whether the folder would change how the agent works, so that the engine must not even be told of it: it loads what
 * lies there. In a chat's own folder that is every file of rules, since nobody but the agent could have written it.
 */
export async function carriesAssistantRules(directory: string, chatsRoot: string): Promise<boolean> {
  if (directory === '') return false;
  const [own, plugins] = await Promise.all([entriesOf(directory), entriesOf(join(directory, ENGINE_RULE_DIRECTORY))]);
  if (plugins.some((name) => isGuardedName(name, PLUGIN_FOLDERS))) return true;
  return isSandbox(chatsRoot, directory) && own.some(isRule);
}

const isRule = (name: string) => isEngineRuleFile(name) || isEngineInstructionFile(name) || isEngineRuleDirectory(name);

/** A folder that can't be read shows the engine nothing either. */
const entriesOf = (directory: string) => readdir(directory).catch((): string[] => []);

import type { ConfigMismatch } from '../configuration/config-mismatch.ts';
import { verifyEffectiveConfig } from '../configuration/verify-effective-config.ts';
import {
  ENGINE_CONFIG_PATH,
  ENGINE_SKILL_PATH,
  type EngineClient,
  type EngineReply,
} from '../connection/engine-client.ts';
import { foreignSkills, skillEntriesOf } from '../skills/engine-skill-list.ts';
import type { EngineDirectories } from '../workspace/engine-directories.ts';
import { folderPluginPaths } from './engine-rule-files.ts';
import type { WrittenWorkspace } from './engine-workspace.ts';

/** Asks the engine what it would apply in a folder; it loads whatever lies there for that. */
export type AskAboutFolder = (
  client: EngineClient,
  path: typeof ENGINE_CONFIG_PATH | typeof ENGINE_SKILL_PATH,
  directory: string,
) => Promise<EngineReply>;

export function folderQuestions(timeoutMs: number): AskAboutFolder {
  return (client, path, directory) => client.request({ method: 'GET', path, query: { directory }, timeoutMs });
}

interface FolderCheckDeps {
  readonly client: EngineClient;
  readonly written: WrittenWorkspace;
  /** The configuration that the engine had when it started. */
  readonly configAtStart: unknown;
  readonly directories: EngineDirectories;
  readonly ask: AskAboutFolder;
}

/** What the engine would do otherwise in this folder than it was told, because of what lies there. */
export async function checkFolder(deps: FolderCheckDeps, directory: string): Promise<readonly ConfigMismatch[]> {
  const { client, written, configAtStart, directories, ask } = deps;
  // The engine would load them for the question already.
  const plugins = await folderPluginPaths(directory);
  if (plugins.length > 0) return [{ key: 'plugin', expected: '[]', actual: plugins.join(', ') }];

  const effective = await ask(client, ENGINE_CONFIG_PATH, directory);
  if (effective.status !== 200) return [noAnswer('an answer from the engine', effective.status)];
  const mismatches = verifyEffectiveConfig(written.config, effective.body, written.secrets, configAtStart);

  const [there, baseline] = await Promise.all([
    ask(client, ENGINE_SKILL_PATH, directory),
    ask(client, ENGINE_SKILL_PATH, directories.cwd),
  ]);
  if (there.status !== 200 || baseline.status !== 200) return [...mismatches, noAnswer('a skill list', there.status)];
  const trusted = [directories.skills, directories.systemSkills];
  const foreign = foreignSkills(skillEntriesOf(there.body), skillEntriesOf(baseline.body), trusted);
  return foreign.length === 0
    ? mismatches
    : [...mismatches, { key: 'skills', expected: '[]', actual: foreign.join(', ') }];
}

export const engineMissing = (status: string): ConfigMismatch => ({
  key: 'engine',
  expected: 'a running engine to ask',
  actual: status,
});

const noAnswer = (expected: string, status: number): ConfigMismatch => ({
  key: 'engine',
  expected,
  actual: String(status),
});

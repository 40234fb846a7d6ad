import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { makePrivateDirectoryAsync, writePrivateFileAsync } from '../../data-folder/private-files.ts';
import type { EngineDirectories } from './engine-directories.ts';

/** A search for a repository that starts in a chat's folder meets this file first, and it names none. */
const SANDBOX_MARK = 'Orvanta: chat sandboxes are deliberately not a git repository, and not part of one.\n';

export interface EngineWorkspaceFiles {
  readonly configJson: string;
  readonly pluginSource: string;
  readonly browserPluginSource: string;
}

/** Every file is written anew for each start: nothing that anybody wrote before it reaches the engine. */
export async function prepareEngineWorkspace(
  directories: EngineDirectories,
  { configJson, pluginSource, browserPluginSource }: EngineWorkspaceFiles,
): Promise<void> {
  const { root, data, config, state, cache, tmp, cwd, chats, skills, systemSkills } = directories;
  for (const folder of [root, data, config, state, cache, tmp, cwd, chats, skills, systemSkills]) {
    await makePrivateDirectoryAsync(folder);
  }
  await writeAnew(directories.configFile, configJson);
  await writeAnew(directories.pluginFile, pluginSource);
  await writeAnew(directories.npmrcFile, '');
  await makePrivateDirectoryAsync(dirname(directories.browserPluginFile));
  await writeAnew(directories.browserPluginFile, browserPluginSource);
  await writeAnew(join(chats, '.git'), SANDBOX_MARK);
}

/** What stood there goes first: neither a folder nor a read-only file could be written, and a link would lead elsewhere. */
async function writeAnew(file: string, contents: string): Promise<void> {
  await rm(file, { force: true, recursive: true });
  await writePrivateFileAsync(file, contents);
}

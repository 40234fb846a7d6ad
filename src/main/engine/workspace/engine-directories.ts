import { join } from 'node:path';
import { ENGINE_CONFIG_FILE, ENGINE_CONFIG_FOLDER } from '../engine-names.ts';

/** The engine's private tree: it sees nothing of the person's own set-up of such a program. */
export interface EngineDirectories {
  readonly root: string;
  readonly data: string;
  readonly config: string;
  readonly state: string;
  readonly cache: string;
  readonly tmp: string;
  readonly cwd: string;
  /** One working folder a chat. */
  readonly chats: string;
  readonly skills: string;
  readonly systemSkills: string;
  readonly configFile: string;
  /** The server's models, as the latest start was told of them. */
  readonly modelsFile: string;
  readonly pluginFile: string;
  readonly browserPluginFile: string;
  readonly lockFile: string;
  readonly orphansFile: string;
  /** An empty file in place of the person's package-installer settings. */
  readonly npmrcFile: string;
}

export function engineDirectories(root: string): EngineDirectories {
  return {
    root,
    data: join(root, 'data'),
    config: join(root, 'config'),
    state: join(root, 'state'),
    cache: join(root, 'cache'),
    tmp: join(root, 'tmp'),
    cwd: join(root, 'cwd'),
    chats: join(root, 'chats'),
    skills: join(root, 'skills'),
    systemSkills: join(root, 'system-skills'),
    configFile: join(root, ENGINE_CONFIG_FILE),
    modelsFile: join(root, 'models.json'),
    pluginFile: join(root, 'orvanta-token-plugin.js'),
    browserPluginFile: join(root, 'config', ENGINE_CONFIG_FOLDER, 'orvanta-browser-plugin.js'),
    lockFile: join(root, 'instance.lock'),
    orphansFile: join(root, 'unverified-orphans.json'),
    npmrcFile: join(root, '.npmrc'),
  };
}

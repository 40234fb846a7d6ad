import { readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';

export interface ApplicationPaths {
  /** Where this program keeps its data: one folder a person. */
  readonly data: string;
  readonly downloads: string;
  readonly home: string;
  /** What the program brings along: icons, texts, other programs. */
  readonly resources: string;
  readonly temporary: string;
}

interface ApplicationPathsNeeds {
  readonly name: string;
  /** In place of the system's usual place for programs' data. */
  readonly dataFolder?: string | undefined;
  readonly resourcesFolder: string;
}

export function applicationPaths(
  { name, dataFolder, resourcesFolder }: ApplicationPathsNeeds,
  { platform, env } = process,
): ApplicationPaths {
  const home = homedir();
  return {
    data: dataFolder ? resolve(dataFolder) : join(dataHome(platform, env, home), name),
    downloads: (platform === 'linux' && linuxDownloads(env, home)) || join(home, 'Downloads'),
    home,
    resources: resolve(resourcesFolder),
    temporary: tmpdir(),
  };
}

function dataHome(platform: NodeJS.Platform, env: NodeJS.ProcessEnv, home: string): string {
  if (platform === 'darwin') return join(home, 'Library/Application Support');
  if (platform === 'win32') return env.APPDATA ?? join(home, 'AppData/Roaming');
  return env.XDG_DATA_HOME || join(home, '.local/share');
}

/** The folder's name is in the person's language: «Загрузки». */
function linuxDownloads(env: NodeJS.ProcessEnv, home: string): string | null {
  try {
    const settings = readFileSync(join(env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs'), 'utf8');
    const folder = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(settings)?.[1];
    return folder?.replace(/^\$HOME/, home) ?? null;
  } catch {
    return null;
  }
}

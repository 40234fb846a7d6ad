import { join, win32 } from 'node:path';
import { ENGINE_VARIABLES } from '../engine-names.ts';
import type { EngineDirectories } from './engine-directories.ts';

export interface EngineEnvInput {
  readonly directories: EngineDirectories;
  /** The person's home folder. */
  readonly home: string;
  readonly serverPassword: string;
  readonly platform: NodeJS.Platform;
  /** The application's own `SystemRoot`, on Windows. */
  readonly systemRoot: string | undefined;
}

/** The engine's whole environment: nothing of the application's own is passed on. */
export function buildEngineEnv(input: EngineEnvInput): Readonly<Record<string, string>> {
  const { directories, home, serverPassword, platform } = input;
  const { root, data, config, state, cache, tmp, configFile, npmrcFile } = directories;
  return {
    XDG_DATA_HOME: data,
    XDG_CONFIG_HOME: config,
    XDG_STATE_HOME: state,
    XDG_CACHE_HOME: cache,
    [ENGINE_VARIABLES.config]: configFile,
    [ENGINE_VARIABLES.password]: serverPassword,
    [ENGINE_VARIABLES.disableExternalSkills]: '1',
    [ENGINE_VARIABLES.disableForeignInstructions]: '1',
    [ENGINE_VARIABLES.disableProjectConfig]: '1',
    [ENGINE_VARIABLES.home]: root,
    // Never created, so no machine-wide configuration is merged over ours.
    [ENGINE_VARIABLES.managedConfig]: join(root, 'managed'),
    npm_config_cache: join(cache, 'npm'),
    npm_config_offline: 'true',
    npm_config_userconfig: npmrcFile,
    [ENGINE_VARIABLES.disableModelsFetch]: '1',
    [ENGINE_VARIABLES.disableLanguageServerDownload]: '1',
    HOME: home,
    TMPDIR: tmp,
    ...(platform === 'win32'
      ? windowsPaths(input.systemRoot)
      : { PATH: '/usr/local/bin:/usr/bin:/bin:/usr/sbin:/sbin' }),
  };
}

function windowsPaths(systemRoot = ''): Readonly<Record<string, string>> {
  const root = /^[a-z]:\\[^;]*$/i.test(systemRoot) ? systemRoot : 'C:\\Windows';
  const system = win32.join(root, 'System32');
  const folders = [system, root, win32.join(system, 'Wbem'), win32.join(system, 'WindowsPowerShell', 'v1.0')];
  return { PATH: folders.join(';'), SystemRoot: root };
}

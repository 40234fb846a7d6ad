import { pathRules } from '../../data-folder/real-place.ts';
import { ENGINE_VARIABLES } from '../engine-names.ts';
import type { EngineDirectories } from './engine-directories.ts';
import { ripgrepDirAccepted } from './engine-executable.ts';

export interface EngineEnvInput {
  readonly directories: EngineDirectories;
  /** The person's home folder. */
  readonly home: string;
  readonly serverPassword: string;
  readonly platform: NodeJS.Platform;
  /** The application's own `SystemRoot`, on Windows. */
  readonly systemRoot?: string | undefined;
  readonly ripgrepDir: string;
  /** A file with authorities whose certificates hold besides those that the engine knows. */
  readonly authorities?: string | undefined;
}

/** The engine's whole environment: nothing else of the application's own is passed on. */
export function buildEngineEnv(input: EngineEnvInput): Readonly<Record<string, string>> {
  const { directories, home, serverPassword, platform, ripgrepDir } = input;
  const { root, data, config, state, cache, tmp, configFile, npmrcFile } = directories;
  const { join, delimiter } = pathRules(platform);
  const systemRoot = platform === 'win32' ? settleSystemRoot(input.systemRoot) : null;
  const systemFolders =
    systemRoot === null
      ? ['/usr/local/bin', '/usr/bin', '/bin', '/usr/sbin', '/sbin']
      : ['System32', '', 'System32\\Wbem', 'System32\\WindowsPowerShell\\v1.0'].map((at) => join(systemRoot, at));
  const searched = ripgrepDirAccepted(ripgrepDir, platform) ? [ripgrepDir, ...systemFolders] : systemFolders;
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
    // Plugins find their package in place; an unreachable registry would hold the first chat up for a minute.
    npm_config_offline: 'true',
    // The person's own settings may hold a login, which would reach the engine's log.
    npm_config_userconfig: npmrcFile,
    [ENGINE_VARIABLES.disableModelsFetch]: '1',
    [ENGINE_VARIABLES.disableLanguageServerDownload]: '1',
    HOME: home,
    TMPDIR: tmp,
    PATH: searched.join(delimiter),
    ...(systemRoot !== null && { SystemRoot: systemRoot }),
    ...(input.authorities && { NODE_EXTRA_CA_CERTS: input.authorities }),
  };
}

function settleSystemRoot(given = ''): string {
  return /^[a-z]:\\[^;]*$/i.test(given) ? given : 'C:\\Windows';
}

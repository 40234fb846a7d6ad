/*
 * Gathers from the desktop, the environment and the application switches what an engine needs at
 * its start, whichever account it is for. The one step with a choice and a side effect is the
 * plugin bundle, which is shipped, named by the environment or staged on the spot. The application
 * switches are passed on uncalled and without their object, so they must work without this.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Desktop } from '../../platform/desktop.ts';
import { messageOf } from '../../shared/message-of.ts';
import { ENGINE_PLUGIN_BUNDLE } from '../engine/engine-names.ts';
import { resolveEngineBinary } from '../engine/workspace/engine-executable.ts';
import { pluginPackageRoot, stagePluginBundle } from '../engine/workspace/plugin-bundle.ts';
import type { Logger } from '../log/logger.ts';
import type { ApplicationSwitches } from '../office/applications/application-switches.ts';
import type { Reporting } from '../reporting/reporting.ts';
import type { DesktopEnv } from '../settings/desktop-env.ts';
import type { EngineStart } from './account-block.ts';

const DEVELOPMENT_PLUGIN_BUNDLE = 'dev-plugin-bundle';

interface EngineStartDeps {
  readonly desktop: Pick<Desktop, 'application'>;
  readonly env: Pick<DesktopEnv, 'opencodeBin' | 'pluginBundle'>;
  readonly applications: ApplicationSwitches;
  readonly reporting: Pick<Reporting, 'reportError'>;
  readonly logger: Logger;
}

/** What the engine of any account is started with on this device. */
export function engineStart({ desktop, env, applications, reporting, logger }: EngineStartDeps): EngineStart {
  const { opencodeBin, pluginBundle } = env;
  const { packaged, version, paths } = desktop.application;
  // A packaged program takes the bundle from its resources and ignores the one named in the
  // environment. In development the named one wins, and staging happens only where there is none.
  const pluginBundlePath = packaged
    ? join(paths.resources, ENGINE_PLUGIN_BUNDLE)
    : (pluginBundle ?? stageInstalledPackage(join(paths.data, DEVELOPMENT_PLUGIN_BUNDLE), logger));
  // Where no bundle could be had, the key pluginBundlePath is left out altogether rather than set
  // to null.
  return {
    binary: resolveEngineBinary({ packaged, resourcesPath: paths.resources, overridePath: opencodeBin }),
    home: homedir(),
    platform: process.platform,
    ...(pluginBundlePath !== null && { pluginBundlePath }),
    appVersion: version,
    sweepOrphans: packaged,
    hubEnabled: applications.anyApplicationOn,
    documentsEnabled: applications.documentsOn,
    officeAppsEnabled: applications.officeOn,
    reportError: reporting.reportError,
  };
}

/** A development run has no shipped bundle: it takes the package that is installed for the developer. */
function stageInstalledPackage(bundle: string, logger: Logger): string | null {
  // Staging can throw. The fault ends here as a warning and a null, so a missing package costs a
  // development run its plugin but not the engine.
  try {
    stagePluginBundle(bundle, pluginPackageRoot(import.meta.url));
    return bundle;
  } catch (error) {
    logger.warn(`The engine starts without its plugin package: ${messageOf(error)}`);
    return null;
  }
}

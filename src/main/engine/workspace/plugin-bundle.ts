import { cpSync, existsSync, mkdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import { ENGINE_PLUGIN_PACKAGE } from '../engine-names.ts';
import { installedPackage, PACKAGE_DESCRIPTION, PACKAGE_FOLDER } from './installed-package.ts';

/** What the plugin package imports while it runs. */
const RUN_TIME_DEPENDENCIES = ['zod'];

/** The plugin package that is installed beside the program. */
export function pluginPackageRoot(fromModuleUrl: string): string {
  const describes = (folder: string) => existsSync(join(folder, PACKAGE_DESCRIPTION));
  let packageRoot = dirname(fileURLToPath(fromModuleUrl));
  while (!describes(packageRoot)) {
    if (dirname(packageRoot) === packageRoot) throw new Error(`No package root above ${fromModuleUrl}`);
    packageRoot = dirname(packageRoot);
  }
  const folder = join(packageRoot, PACKAGE_FOLDER, ENGINE_PLUGIN_PACKAGE);
  if (!describes(folder)) throw new Error(`${ENGINE_PLUGIN_PACKAGE} is not installed in ${packageRoot}`);
  return realpathSync(folder);
}

/** Makes the bundle of a development run anew, as a packaged build brings it along. Gives the package's version. */
export function stagePluginBundle(bundle: string, pluginRoot: string): string {
  const description = join(pluginRoot, PACKAGE_DESCRIPTION);
  const { version } = JSON.parse(readFileSync(description, 'utf8')) as { version: string };
  rmSync(bundle, { recursive: true, force: true });
  const packages = join(bundle, PACKAGE_FOLDER);
  copyPackage(pluginRoot, join(packages, ENGINE_PLUGIN_PACKAGE));
  for (const name of RUN_TIME_DEPENDENCIES) {
    const folder = installedPackage(name, description);
    if (!folder) throw new Error(`${name} is not installed for ${ENGINE_PLUGIN_PACKAGE}`);
    copyPackage(folder, join(packages, name));
  }
  const dependencies = { [ENGINE_PLUGIN_PACKAGE]: version };
  writeFileSync(join(bundle, PACKAGE_DESCRIPTION), `${JSON.stringify({ dependencies }, null, 2)}\n`);
  return version;
}

/**
 * A linked package is a folder that people work in, with more in it than the package. And what only a compiler reads is
 * two thirds of the files, for which every start of a development run would wait.
 */
function copyPackage(from: string, to: string): void {
  mkdirSync(dirname(to), { recursive: true });
  const belongs = (path: string) => !/^node_modules$|\.tsbuildinfo$|\.[cm]?ts$/.test(relative(from, path));
  cpSync(from, to, { recursive: true, dereference: true, filter: belongs });
}

import { createHash } from 'node:crypto';
import { cpSync, existsSync, mkdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { copyFile, cp, mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createLanes } from '../../../shared/lanes.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { makePrivateDirectoryAsync } from '../../data-folder/private-files.ts';
import type { Logger } from '../../log/logger.ts';
import { ENGINE_CONFIG_FOLDER, ENGINE_PLUGIN_PACKAGE } from '../engine-names.ts';
import { installedPackage, PACKAGE_DESCRIPTION, PACKAGE_FOLDER } from './installed-package.ts';

// Plugins of the engine import a package of its own. The application brings it along as a bundle, which a development run
// makes for itself.

/** Names the bundle that was copied; it is there only while the copy is whole. */
const MARKER_FILE = '.orvanta-plugin-bundle';

const inLane = createLanes();

/**
 * Puts the package that plugins import where the engine looks for it, so that nothing is fetched. Never fails; copies
 * into one folder wait for each other.
 */
export function provisionEnginePlugin(
  configDir: string,
  bundlePath: string | undefined,
  logger: Logger,
): Promise<void> {
  const target = join(configDir, ENGINE_CONFIG_FOLDER);
  return inLane(target, () => copyWhenChanged(target, bundlePath, logger));
}

async function copyWhenChanged(target: string, bundlePath: string | undefined, logger: Logger): Promise<void> {
  if (!bundlePath || !existsSync(join(bundlePath, PACKAGE_DESCRIPTION))) return;
  const marker = join(target, MARKER_FILE);
  const description = join(target, PACKAGE_DESCRIPTION);
  const packages = join(target, PACKAGE_FOLDER);
  const staged = `${packages}.next`;
  const replaced = `${packages}.old`;
  try {
    await makePrivateDirectoryAsync(target);
    const fingerprint = await fingerprintOf(bundlePath);
    const copied = await readFile(marker, 'utf8').catch(() => '');
    if (copied.trim() === fingerprint && (await fingerprintOf(bundlePath, packages)) === fingerprint) return;

    await rm(marker, { force: true });
    for (const left of [staged, replaced]) await rm(left, { recursive: true, force: true });
    await copyFolder(join(bundlePath, PACKAGE_FOLDER), staged);
    // Moved away whole: a removal that stops half way would leave a package with which no engine starts.
    if (existsSync(packages)) await rename(packages, replaced);
    await rename(staged, packages);
    await rm(description, { force: true });
    await copyFile(join(bundlePath, PACKAGE_DESCRIPTION), description);
    await rm(replaced, { recursive: true, force: true });
    await writeFile(marker, fingerprint, { mode: 0o600 });
    logger.info('Pre-seeded the engine plugin package from the bundle');
  } catch (error) {
    logger.warn(`Could not pre-seed the engine plugin package: ${messageOf(error)}`);
    // Half a copy may be what has filled the disk.
    await rm(staged, { recursive: true, force: true }).catch(() => {});
  }
}

/**
 * Copies all files side by side: `cp` takes them one by one, ten times as long. The folders are made as usual: those of a
 * bundle may be read-only, and such a copy could never be replaced.
 */
async function copyFolder(from: string, to: string): Promise<void> {
  await mkdir(to);
  const entries = await readdir(from, { withFileTypes: true });
  const copies = entries.map((entry) => {
    const [source, copy] = [join(from, entry.name), join(to, entry.name)];
    if (entry.isDirectory()) return copyFolder(source, copy);
    return entry.isSymbolicLink() ? cp(source, copy, { verbatimSymlinks: true }) : copyFile(source, copy);
  });
  // None goes on after a failure, when the next copy may begin.
  await Promise.allSettled(copies);
  await Promise.all(copies);
}

/** Changes with the version of any package in the bundle. `packages` may be a copy of them: it should give the same. */
async function fingerprintOf(bundlePath: string, packages = join(bundlePath, PACKAGE_FOLDER)): Promise<string> {
  const digest = createHash('sha256').update(await readFile(join(bundlePath, PACKAGE_DESCRIPTION)));
  for (const name of await packageDirectories(join(bundlePath, PACKAGE_FOLDER))) {
    digest.update(name).update(await readFile(join(packages, name, PACKAGE_DESCRIPTION)).catch(() => '-'));
  }
  return digest.digest('hex');
}

async function packageDirectories(packageFolder: string): Promise<readonly string[]> {
  const names: string[] = [];
  for (const name of await foldersIn(packageFolder)) {
    if (!name.startsWith('@')) names.push(name);
    else for (const inner of await foldersIn(join(packageFolder, name))) names.push(`${name}/${inner}`);
  }
  return names.sort();
}

async function foldersIn(folder: string): Promise<readonly string[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  return entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
}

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

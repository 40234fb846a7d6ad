import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { copyFile, cp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf } from '../../../shared/message-of.ts';
import { makePrivateDirectoryAsync } from '../../shell/data-folder/private-files.ts';
import type { Logger } from '../../shell/log/logger.ts';
import { ENGINE_CONFIG_FOLDER } from '../engine-names.ts';
import { PACKAGE_DESCRIPTION, PACKAGE_FOLDER } from './installed-package.ts';

/** Names the bundle that was copied; it is there only while the copy is whole. */
const MARKER_FILE = '.orvanta-plugin-bundle';

const lastCopies = new Map<string, Promise<void>>();

/**
 * Puts the package that plugins import where the engine looks for it, so that nothing is fetched. Never fails; copies
 * into one folder wait for each other.
 */
export async function provisionEnginePlugin(
  configDir: string,
  bundlePath: string | undefined,
  logger: Logger,
): Promise<void> {
  const target = join(configDir, ENGINE_CONFIG_FOLDER);
  const copy = (lastCopies.get(target) ?? Promise.resolve()).then(() => copyWhenChanged(target, bundlePath, logger));
  lastCopies.set(target, copy);
  await copy;
  if (lastCopies.get(target) === copy) lastCopies.delete(target);
}

async function copyWhenChanged(target: string, bundlePath: string | undefined, logger: Logger): Promise<void> {
  if (!bundlePath || !existsSync(join(bundlePath, PACKAGE_DESCRIPTION))) return;
  const marker = join(target, MARKER_FILE);
  const packages = join(target, PACKAGE_FOLDER);
  const staged = `${packages}.next`;
  try {
    await makePrivateDirectoryAsync(target);
    const fingerprint = await fingerprintOf(bundlePath);
    const copied = await readFile(marker, 'utf8').catch(() => '');
    if (copied.trim() === fingerprint && existsSync(packages)) return;

    await rm(marker, { force: true });
    await rm(staged, { recursive: true, force: true });
    await cp(join(bundlePath, PACKAGE_FOLDER), staged, { recursive: true, verbatimSymlinks: true });
    await rm(packages, { recursive: true, force: true });
    await rename(staged, packages);
    await copyFile(join(bundlePath, PACKAGE_DESCRIPTION), join(target, PACKAGE_DESCRIPTION));
    await writeFile(marker, fingerprint, { mode: 0o600 });
    logger.info('Pre-seeded the engine plugin package from the bundle');
  } catch (error) {
    logger.warn(`Could not pre-seed the engine plugin package: ${messageOf(error)}`);
  }
}

/** Changes with the version of any package in the bundle. */
async function fingerprintOf(bundlePath: string): Promise<string> {
  const digest = createHash('sha256').update(await readFile(join(bundlePath, PACKAGE_DESCRIPTION)));
  const packages = join(bundlePath, PACKAGE_FOLDER);
  for (const name of await packageDirectories(packages)) {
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

import { access, readdir, rm } from 'node:fs/promises';
import { isAbsolute, join, relative, resolve } from 'node:path';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import type { ProvisionedFiles } from './skill-manifest.ts';

export const SKILL_FILE = 'SKILL.md';

export function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '' && !way.startsWith('..') && !isAbsolute(way);
}

export async function exists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  );
}

export async function hasBundleFiles(folder: string, { references }: ProvisionedFiles): Promise<boolean> {
  const files = references.map((path) => resolve(folder, path));
  if (!files.every((file) => isInside(folder, file))) return false;
  const present = await Promise.all([join(folder, SKILL_FILE), ...files].map(exists));
  return present.every(Boolean);
}

/** Removes the folders of all other skills. One that is in use loses at least the file that makes it a skill. */
export async function pruneStale(
  skillsRoot: string,
  kept: { has(name: string): boolean },
  logger: Logger,
): Promise<void> {
  for (const entry of await readdir(skillsRoot, { withFileTypes: true })) {
    if (!entry.isDirectory() || kept.has(entry.name)) continue;
    const folder = join(skillsRoot, entry.name);
    await rm(join(folder, SKILL_FILE), { force: true });
    try {
      await rm(folder, { recursive: true, force: true });
      logger.info(`Removed skill "${entry.name}"; it is not in the active set`);
    } catch (error) {
      logger.warn(`Skill "${entry.name}" is off, but its folder could not be removed: ${messageOf(error)}`);
    }
  }
}

import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';

export const PACKAGE_FOLDER = 'node_modules';
export const PACKAGE_DESCRIPTION = 'package.json';

/** The folder of the package that a module gets when it imports that name, or null. */
export function installedPackage(name: string, importer: string | URL): string | null {
  const places = createRequire(importer).resolve.paths(name) ?? [];
  const folders = places.map((place) => join(place, name));
  return folders.find((folder) => existsSync(join(folder, PACKAGE_DESCRIPTION))) ?? null;
}

import { sameGuardedName } from '../../../contract/guarded-names.ts';
import { pathRules } from '../../data-folder/real-place.ts';

type SameName = (one: string, other: string) => boolean;

const identical: SameName = (one, other) => one === other;
const withoutCase: SameName = (one, other) =>
  one.toLowerCase() === other.toLowerCase() && one.toUpperCase() === other.toUpperCase();

const ignoresCase = (platform: NodeJS.Platform) => platform === 'win32' || platform === 'darwin';

/** Whether two names may be the same file on that system, by any of the ways in which it could compare them. */
export const maybeSameName = (platform: NodeJS.Platform) => (ignoresCase(platform) ? sameGuardedName : identical);

export function segmentsOf(path: string, platform: NodeJS.Platform): readonly string[] {
  const { resolve, sep } = pathRules(platform);
  return resolve(path)
    .split(sep)
    .filter((segment) => segment !== '');
}

/** A path lies within itself. */
export function within(path: string, folder: string, platform: NodeJS.Platform): boolean {
  return begins(path, folder, platform, ignoresCase(platform) ? withoutCase : identical);
}

/** In doubt it does. */
export function maybeWithin(path: string, folder: string, platform: NodeJS.Platform): boolean {
  return begins(path, folder, platform, maybeSameName(platform));
}

function begins(path: string, folder: string, platform: NodeJS.Platform, same: SameName): boolean {
  const segments = segmentsOf(path, platform);
  return segmentsOf(folder, platform).every((segment, index) => same(segments[index] ?? '', segment));
}

import { existsSync } from 'node:fs';
import { isEngineInstructionFile, sameGuardedName } from '../../../contract/guarded-names.ts';
import type { PermissionArea, PermissionGuard } from '../../../shared/permission-labels.ts';
import { pathRules } from '../../data-folder/real-place.ts';
import type { Places } from './app-places.ts';
import type { ResolvedPath } from './resolved-path.ts';
import { hasLaunchSegment, isSecretFileName, isStartedLater } from './sensitive-places.ts';

type LocalArea = Exclude<PermissionArea, 'network' | 'unverifiable' | 'admin-share'>;

interface PathLabels {
  readonly resolvedPath?: string;
  readonly resolvedArea: PermissionArea;
  readonly resolvedGuards: readonly PermissionGuard[];
}

/** What a path is to the person and to the engine. `places` are the real ones. */
export function labelsOf(
  resolved: ResolvedPath,
  places: Places,
  sessionFolder: string | null,
  platform: NodeJS.Platform,
): PathLabels {
  if (resolved.kind === 'unverifiable' || resolved.kind === 'admin-share') {
    return { resolvedArea: resolved.kind, resolvedGuards: [] };
  }
  const { path } = resolved;
  const local = classifyPath(path, places, platform);
  const area = resolved.kind === 'network' && local === 'elsewhere' ? 'network' : local;
  const isKnown = resolved.kind === 'real' || resolved.followed;
  return {
    ...(isKnown && { resolvedPath: path }),
    resolvedArea: area,
    resolvedGuards: guardsOf({ path, area, isKnown }, places, sessionFolder, platform),
  };
}

/** In which of the places a real path lies; the first that fits. */
function classifyPath(path: string, places: Places, platform: NodeJS.Platform): LocalArea {
  const same = maybeSameName(platform);
  const { appData, sandboxes, engineStorage, engineReading, secretNames, temp } = places;
  const fileName = segmentsOf(path, platform).at(-1) ?? '';
  if (secretNames.some((name) => same(fileName, name))) return 'app-data';
  if (within(path, sandboxes, platform)) return 'sandboxes';
  if (engineReading.some((folder) => within(path, folder, platform))) return 'engine-reading';
  if (engineStorage.some((folder) => within(path, folder, platform))) return 'engine-storage';
  if (maybeWithin(path, appData, platform) || maybeWithin(appData, path, platform)) return 'app-data';
  // Spelled so that only some file systems would take it there.
  if ([sandboxes, ...engineStorage].some((folder) => maybeWithin(path, folder, platform))) return 'app-data';
  return temp.some((folder) => within(path, folder, platform)) ? 'temp' : 'elsewhere';
}

/** What makes a path more than a document. Without a session folder every folder counts as one. */
function guardsOf(
  { path, area, isKnown }: { readonly path: string; readonly area: PermissionArea; readonly isKnown: boolean },
  places: Places,
  sessionFolder: string | null,
  platform: NodeJS.Platform,
): readonly PermissionGuard[] {
  const segments = segmentsOf(path, platform);
  const inside = (folder: string) => maybeWithin(path, folder, platform);
  const { secretStores, launchPoints } = places;
  // A machine that nobody has named is never asked what it holds, and a share may take long to say: in doubt it is there.
  const exists = (name: string, beside: number) =>
    isKnown &&
    (area === 'network' ||
      existsSync(pathRules(platform).join(path, ...Array(segments.length - beside).fill('..'), name)));
  const guards: Readonly<Record<PermissionGuard, boolean>> = {
    'engine-input': feedsEngine(path, area, places, sessionFolder, platform),
    'launch-point': hasLaunchSegment(segments) || launchPoints.some(inside),
    'started-later': isStartedLater(segments, exists),
    'secret-store':
      isSecretFileName(segments.at(-1) ?? '') ||
      secretStores.some((store) => inside(store) || maybeWithin(store, path, platform)),
  };
  return (Object.keys(guards) as PermissionGuard[]).filter((guard) => guards[guard]);
}

/** Whether the engine would take the file for instructions. */
function feedsEngine(
  path: string,
  area: PermissionArea,
  { sandboxes }: Places,
  sessionFolder: string | null,
  platform: NodeJS.Platform,
): boolean {
  const segments = segmentsOf(path, platform);
  if (maybeWithin(path, sandboxes, platform)) {
    const below = segments.slice(segmentsOf(sandboxes, platform).length);
    if (below.some((segment) => sameGuardedName(segment, '.git'))) return true;
  }
  if (!isEngineInstructionFile(segments.at(-1) ?? '')) return false;
  const folder = pathRules(platform).dirname(path);
  return area === 'sandboxes' || sessionFolder === null || maybeWithin(folder, sessionFolder, platform);
}

type SameName = (one: string, other: string) => boolean;

const identical: SameName = (one, other) => one === other;
const withoutCase: SameName = (one, other) =>
  one.toLowerCase() === other.toLowerCase() && one.toUpperCase() === other.toUpperCase();

const ignoresCase = (platform: NodeJS.Platform) => platform === 'win32' || platform === 'darwin';

/** Whether two names may be the same file on that system, by any of the ways in which it could compare them. */
const maybeSameName = (platform: NodeJS.Platform) => (ignoresCase(platform) ? sameGuardedName : identical);

function segmentsOf(path: string, platform: NodeJS.Platform): readonly string[] {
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
function maybeWithin(path: string, folder: string, platform: NodeJS.Platform): boolean {
  return begins(path, folder, platform, maybeSameName(platform));
}

function begins(path: string, folder: string, platform: NodeJS.Platform, same: SameName): boolean {
  const segments = segmentsOf(path, platform);
  return segmentsOf(folder, platform).every((segment, index) => same(segments[index] ?? '', segment));
}

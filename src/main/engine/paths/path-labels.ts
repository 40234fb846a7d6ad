import { isEngineInstructionFile, sameGuardedName } from '../../../contract/guarded-names.ts';
import type { PermissionArea, PermissionGuard } from '../../../shared/permission-labels.ts';
import { pathRules } from '../../data-folder/real-place.ts';
import type { Places } from './app-places.ts';
import { maybeSameName, maybeWithin, segmentsOf, within } from './path-names.ts';
import { resolvePosix } from './resolve-posix.ts';
import type { ResolvedPath } from './resolved-path.ts';
import { hasLaunchSegment, isSecretFileName } from './sensitive-places.ts';
import { resolveWindows } from './windows-path.ts';

type LocalArea = Exclude<PermissionArea, 'network' | 'unverifiable' | 'admin-share'>;

export interface PathLabels {
  readonly resolvedPath?: string;
  readonly resolvedArea: PermissionArea;
  readonly resolvedGuards: readonly PermissionGuard[];
}

/** A relative path is one of the base folder's. */
export function resolveRequested(
  path: string,
  base: string | null,
  platform: NodeJS.Platform,
  hostNames: readonly string[],
): ResolvedPath {
  const { isAbsolute, join } = pathRules(platform);
  // Relative to wherever that drive happens to stand.
  if (platform === 'win32' && /^[a-z]:(?![\\/])/i.test(path)) return { kind: 'unverifiable' };
  if (!isAbsolute(path) && base === null) return { kind: 'unverifiable' };
  const absolute = isAbsolute(path) ? path : join(base ?? '', path);
  return platform === 'win32' ? resolveWindows(absolute, hostNames) : resolvePosix(absolute);
}

/** In which of the places a real path lies; the first that fits. */
function classifyPath(path: string, places: Places, platform: NodeJS.Platform): LocalArea {
  const same = maybeSameName(platform);
  const { appData, sandboxes, engineStorage, secretNames, temp } = places;
  const fileName = segmentsOf(path, platform).at(-1) ?? '';
  if (secretNames.some((name) => same(fileName, name))) return 'app-data';
  if (within(path, sandboxes, platform)) return 'sandboxes';
  if (engineStorage.some((folder) => within(path, folder, platform))) return 'engine-storage';
  if (maybeWithin(path, appData, platform) || maybeWithin(appData, path, platform)) return 'app-data';
  // Spelled so that only some file systems would take it there.
  if ([sandboxes, ...engineStorage].some((folder) => maybeWithin(path, folder, platform))) return 'app-data';
  return temp.some((folder) => within(path, folder, platform)) ? 'temp' : 'elsewhere';
}

/** What makes a path more than a document. Without a session folder every folder counts as one. */
function guardsOf(
  path: string,
  area: PermissionArea,
  places: Places,
  sessionFolder: string | null,
  platform: NodeJS.Platform,
): readonly PermissionGuard[] {
  const segments = segmentsOf(path, platform);
  const inside = (folder: string) => maybeWithin(path, folder, platform);
  const { secretStores, launchPoints } = places;
  const guards: Readonly<Record<PermissionGuard, boolean>> = {
    'engine-input': feedsEngine(path, area, places, sessionFolder, platform),
    'launch-point': hasLaunchSegment(segments) || launchPoints.some(inside),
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

/** `places` are the real ones. */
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
    resolvedGuards: guardsOf(path, area, places, sessionFolder, platform),
  };
}

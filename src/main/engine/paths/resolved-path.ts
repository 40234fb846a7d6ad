import { readlinkSync } from 'node:fs';
import { posix, win32 } from 'node:path';
import { resolveDeepest } from '../../data-folder/real-place.ts';

/** What becomes of a path that somebody names, once every link and spelling in it is seen through. */
export type ResolvedPath =
  | { readonly kind: 'real'; readonly path: string }
  /** `followed`: a local spelling, such as a mapped drive, leads there. */
  | { readonly kind: 'network'; readonly path: string; readonly followed: boolean }
  | { readonly kind: 'unverifiable' }
  /** A whole disk of another machine. */
  | { readonly kind: 'admin-share' };

const UNVERIFIABLE = { kind: 'unverifiable' } as const;

/** A relative path is one of the base folder's. */
export function resolveRequested(
  path: string,
  base: string | null,
  platform: NodeJS.Platform,
  hostNames: readonly string[],
): ResolvedPath {
  // For some programs that is the person's home, for others a name like any other.
  if (/^~(?:[\\/]|$)/.test(path)) return UNVERIFIABLE;
  if (platform !== 'win32') return posix.isAbsolute(path) ? resolvePosix(path) : resolveWithin(base, path);
  // Relative to wherever that drive happens to stand.
  if (/^[a-z]:(?![\\/])/i.test(path)) return UNVERIFIABLE;
  if (!win32.isAbsolute(path) && base === null) return UNVERIFIABLE;
  // Windows itself folds ".." by the names alone.
  return resolveWindows(win32.isAbsolute(path) ? path : win32.join(base ?? '', path), hostNames);
}

/** Links on the way to the folder are nobody's doubt, unless the path climbs out of it. */
function resolveWithin(base: string | null, path: string): ResolvedPath {
  if (base === null || !posix.isAbsolute(base)) return UNVERIFIABLE;
  const folder = resolvePosix(base);
  if (folder.kind !== 'real') return folder;
  return resolvePosix(path, folder.path, folder.path !== posix.resolve(base));
}

const MAX_LINK_HOPS = 40;
/** What lies there changes with who looks. */
const SYSTEM_VIEWS = ['/proc', '/dev'];

/**
 * Walks a path name by name. The system's own resolution isn't enough: what ".." means behind a link depends on who
 * follows it, and the engine may not be who looks now.
 */
function resolvePosix(path: string, start = '/', startIsLinked = false): ResolvedPath {
  const ahead = namesOf(path);
  let current = start;
  let hops = 0;
  for (let name = ahead.shift(); name !== undefined; name = ahead.shift()) {
    if (name === '..') {
      if (hops > 0 || (startIsLinked && current === start)) return UNVERIFIABLE;
      current = posix.dirname(current);
      continue;
    }
    const next = posix.join(current, name);
    if (SYSTEM_VIEWS.some((view) => next === view || next.startsWith(`${view}/`))) return UNVERIFIABLE;
    // A missing folder may be made before the path is used: what follows it counts all the same.
    const target = targetOf(next);
    if (target === null) {
      current = next;
      continue;
    }
    hops += 1;
    if (hops > MAX_LINK_HOPS) return UNVERIFIABLE;
    if (target.startsWith('/')) current = '/';
    ahead.unshift(...namesOf(target));
  }
  return { kind: 'real', path: current };
}

const namesOf = (path: string) => path.split('/').filter((name) => name !== '' && name !== '.');

/** Null for what is no link, or not there. */
function targetOf(path: string): string | null {
  try {
    return readlinkSync(path);
  } catch {
    return null;
  }
}

type SpelledPath =
  { readonly kind: 'local' | 'network'; readonly path: string } | { readonly kind: 'admin-share' | 'unverifiable' };

const DRIVE_ROOT = /^[a-z]:\\/i;
const DRIVE_SHARE = /^[a-z]\$$/i;
const ADMIN_SHARES = ['admin$', 'print$'];
const THIS_MACHINE = ['localhost', '127.0.0.1', '::1', '0:0:0:0:0:0:0:1', '.'];

function resolveWindows(path: string, hostNames: readonly string[]): ResolvedPath {
  const spelled = windowsPathOf(path, hostNames);
  if (spelled.kind === 'local') return behindDrive(resolveDeepest(spelled.path, 'win32'), hostNames);
  return spelled.kind === 'network' ? { ...spelled, kind: 'network', followed: false } : { kind: spelled.kind };
}

/** A real path as the system gave it: a mapped drive may lead to a share. */
export function behindDrive(realPath: string, hostNames: readonly string[]): ResolvedPath {
  const spelled = windowsPathOf(realPath, hostNames);
  if (spelled.kind === 'local') return { kind: 'real', path: spelled.path };
  return spelled.kind === 'network' ? { ...spelled, kind: 'network', followed: true } : { kind: spelled.kind };
}

/** What a spelling says by itself. Windows changes some names silently, so those prove nothing. */
export function windowsPathOf(path: string, hostNames: readonly string[]): SpelledPath {
  const spelled = path.replaceAll('/', '\\');
  const rest = (prefix: string) =>
    spelled.toLowerCase().startsWith(prefix) ? spelled.slice(prefix.length) : undefined;

  const share = rest('\\\\?\\unc\\');
  if (share !== undefined) return climbs(share) ? UNVERIFIABLE : sharePath(`\\\\${share}`, hostNames);
  if (rest('\\\\.\\') !== undefined) return UNVERIFIABLE;
  const verbatim = rest('\\\\?\\') ?? rest('\\??\\');
  if (verbatim !== undefined) return climbs(verbatim) ? UNVERIFIABLE : drivePath(verbatim);
  return spelled.startsWith('\\\\') ? sharePath(spelled, hostNames) : drivePath(spelled);
}

function drivePath(path: string): SpelledPath {
  const names = path.split('\\').slice(1);
  return DRIVE_ROOT.test(path) && names.every(isPlain) ? { kind: 'local', path } : UNVERIFIABLE;
}

function sharePath(path: string, hostNames: readonly string[]): SpelledPath {
  const [host = '', share = '', ...rest] = path.slice(2).split('\\');
  if (![share, ...rest].every(isPlain)) return UNVERIFIABLE;
  if (isThisMachine(host, hostNames)) {
    if (!DRIVE_SHARE.test(share)) return UNVERIFIABLE;
    return { kind: 'local', path: win32.join(`${share[0]}:\\`, ...rest) };
  }
  if (host === '' || share === '') return UNVERIFIABLE;
  if (DRIVE_SHARE.test(share) || ADMIN_SHARES.includes(share.toLowerCase())) return { kind: 'admin-share' };
  return { kind: 'network', path: win32.normalize(path) };
}

function isThisMachine(host: string, hostNames: readonly string[]): boolean {
  const name = host.toLowerCase().replace(/^\[|\]$/g, '');
  return (
    THIS_MACHINE.includes(name) ||
    name.startsWith('127.') ||
    hostNames.some((own) => own !== '' && own.toLowerCase() === name)
  );
}

const climbs = (path: string) => path.split('\\').some((name) => name === '.' || name === '..');
/** One that is neither changed on the way to the disk nor names a hidden stream of a file. */
const isPlain = (name: string) => name === '.' || name === '..' || !(name.includes(':') || /[. ]$/.test(name));

/*
 * Sorts Windows paths by what their spelling proves, then follows the local ones. windowsPathOf
 * strips a device prefix and hands the rest to drivePath or sharePath; what neither can vouch for
 * becomes unverifiable. resolveWindows sends a local path through resolveDeepest and lets
 * behindDrive judge the result again, while a network path is returned without asking the other
 * machine.
 */
import { win32 } from 'node:path';
import { resolveDeepest } from '../../data-folder/real-place.ts';
import { type ResolvedPath, UNVERIFIABLE } from './resolved-path.ts';

type SpelledPath =
  { readonly kind: 'local' | 'network'; readonly path: string } | { readonly kind: 'admin-share' | 'unverifiable' };

const DRIVE_ROOT = /^[a-z]:\\/i;
const DRIVE_SHARE = /^[a-z]\$$/i;
const ADMIN_SHARES = ['admin$', 'print$'];
const THIS_MACHINE = ['localhost', '127.0.0.1', '::1', '0:0:0:0:0:0:0:1', '.'];

/** What a spelling says by itself. Windows changes some names silently, so those prove nothing. */
export function windowsPathOf(path: string, hostNames: readonly string[]): SpelledPath {
  const spelled = path.replaceAll('/', '\\');
  const rest = (prefix: string) =>
    spelled.toLowerCase().startsWith(prefix) ? spelled.slice(prefix.length) : undefined;

  // Must be tried before the shorter verbatim prefix, which matches these paths too and would
  // leave unc\server\share to fail as a drive path.
  const share = rest('\\\\?\\unc\\');
  if (share !== undefined) return climbs(share) ? UNVERIFIABLE : sharePath(`\\\\${share}`, hostNames);
  if (rest('\\\\.\\') !== undefined) return UNVERIFIABLE;
  const verbatim = rest('\\\\?\\') ?? rest('\\??\\');
  // Windows takes dots behind a verbatim prefix literally, while other code would fold them away,
  // so such a path could mean two places.
  if (verbatim !== undefined) return climbs(verbatim) ? UNVERIFIABLE : drivePath(verbatim);
  return spelled.startsWith('\\\\') ? sharePath(spelled, hostNames) : drivePath(spelled);
}

function drivePath(path: string): SpelledPath {
  // The drive is left out because its colon would fail isPlain: C:\a\b:c is refused for b:c, not
  // for C:.
  const names = path.split('\\').slice(1);
  return DRIVE_ROOT.test(path) && names.every(isPlain) ? { kind: 'local', path } : UNVERIFIABLE;
}

function sharePath(path: string, hostNames: readonly string[]): SpelledPath {
  const [host = '', share = '', ...rest] = path.slice(2).split('\\');
  if (![share, ...rest].every(isPlain)) return UNVERIFIABLE;
  if (isThisMachine(host, hostNames)) {
    if (!DRIVE_SHARE.test(share)) return UNVERIFIABLE;
    // This machine's own drive share is an ordinary local path: \\localhost\c$\Users\a becomes
    // c:\Users\a. Elsewhere the same share counts as an admin-share below.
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

export function resolveWindows(path: string, hostNames: readonly string[]): ResolvedPath {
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

import { lstatSync, readlinkSync, type Stats } from 'node:fs';
import { posix } from 'node:path';
import { type ResolvedPath, UNVERIFIABLE } from './resolved-path.ts';

const MAX_LINK_HOPS = 40;
/** What lies there changes with who looks. */
const SYSTEM_VIEWS = ['/proc', '/dev'];

/**
 * Walks an absolute path name by name. The system's own resolution isn't enough: what ".." means behind a link depends
 * on who follows it, and the engine may not be who looks now.
 */
export function resolvePosix(path: string): ResolvedPath {
  const ahead = namesOf(path);
  let current = '/';
  let hops = 0;
  for (let name = ahead.shift(); name !== undefined; name = ahead.shift()) {
    if (name === '..') {
      if (hops > 0) return UNVERIFIABLE;
      current = posix.dirname(current);
      continue;
    }
    const next = posix.join(current, name);
    if (SYSTEM_VIEWS.some((view) => next === view || next.startsWith(`${view}/`))) return UNVERIFIABLE;
    const found = statsOf(next);
    if (!found) {
      const rest = posix.join(next, ...ahead);
      if (!ahead.includes('..')) return { kind: 'real', path: rest };
      // Whoever folds the path by its names alone gets out of the missing folder again, and may meet a link there.
      ahead.splice(0, ahead.length, ...namesOf(rest));
      current = '/';
      continue;
    }
    if (!found.isSymbolicLink()) {
      current = next;
      continue;
    }
    hops += 1;
    const target = hops > MAX_LINK_HOPS ? null : targetOf(next);
    if (target === null) return UNVERIFIABLE;
    if (target.startsWith('/')) current = '/';
    ahead.unshift(...namesOf(target));
  }
  return { kind: 'real', path: current };
}

const namesOf = (path: string) => path.split('/').filter((name) => name !== '' && name !== '.');

function statsOf(path: string): Stats | null {
  try {
    return lstatSync(path);
  } catch {
    return null;
  }
}

function targetOf(link: string): string | null {
  try {
    return readlinkSync(link);
  } catch {
    return null;
  }
}

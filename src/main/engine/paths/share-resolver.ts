import { setTimeout as pause } from 'node:timers/promises';
import { resolveDeepestAsync } from '../../data-folder/real-place.ts';

const SHARE_RESOLVE_TIMEOUT_MS = 3000;

/** Gives the real path behind a path of another machine, or null when that machine doesn't answer in time. */
export function shareResolver(
  resolve: (path: string) => Promise<string> = resolveDeepestAsync,
  timeoutMs = SHARE_RESOLVE_TIMEOUT_MS,
): (path: string) => Promise<string | null> {
  return (path) => Promise.race([resolve(path).catch(() => null), pause(timeoutMs, null, { ref: false })]);
}

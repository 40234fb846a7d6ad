import { resolveDeepestAsync } from './resolve-deepest.ts';

const SHARE_RESOLVE_TIMEOUT_MS = 3000;

/** Gives the real path behind a path of another machine, or null when that machine doesn't answer in time. */
export function shareResolver(
  resolve: (path: string) => Promise<string> = resolveDeepestAsync,
  timeoutMs = SHARE_RESOLVE_TIMEOUT_MS,
): (path: string) => Promise<string | null> {
  return async (path) => {
    let timer: NodeJS.Timeout | undefined;
    const late = new Promise<null>((give) => {
      timer = setTimeout(give, timeoutMs, null);
      timer.unref();
    });
    const found = resolve(path).catch(() => null);
    const first = await Promise.race([found, late]);
    clearTimeout(timer);
    return first;
  };
}

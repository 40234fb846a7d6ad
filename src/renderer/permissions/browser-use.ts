import type { BrowserReadsSnapshot } from '../../shared/browser-thread.ts';
import type { Kinship } from './asked-requests.ts';

/** What a chat has read in the person's browser could leave it by any later request. */
export interface BrowserUse {
  readonly read: boolean;
  /** The hosts that the person has allowed the chat to reach all the same. */
  readonly allowedSites: ReadonlySet<string>;
}

/** While it isn't known, nothing passes unasked. */
const UNKNOWN_BROWSER_USE: BrowserUse = { read: true, allowedSites: new Set() };

/** Without a thread: whether any chat has read something. */
export function browserUseOf(
  snapshot: BrowserReadsSnapshot | null,
  kinship: Kinship,
  threadID: string | null,
): BrowserUse {
  if (!snapshot) return UNKNOWN_BROWSER_USE;
  const { everyThread, threads } = snapshot;
  const readers = Object.keys(threads);
  if (threadID === null) return { read: everyThread || readers.length > 0, allowedSites: new Set() };
  return {
    read: everyThread || readers.some((reader) => kinship.rootOf(reader) === threadID),
    allowedSites: new Set(Object.hasOwn(threads, threadID) ? threads[threadID] : []),
  };
}

import { z } from 'zod';
import type { BrowserReadsSnapshot } from '../../shared/browser-thread.ts';
import { isSiteName } from '../../shared/site-address.ts';
import { writeFileAtomic } from '../data-folder/private-files.ts';
import { readStoredJson } from '../data-folder/stored-json.ts';
import { faultKind, type Logger } from '../log/logger.ts';

const MAX_SITES_PER_THREAD = 200;

/** Which chats have read pages, and on which sites the agent may type there. */
export interface BrowserReads {
  snapshot(): BrowserReadsSnapshot;
  hasRead(sessionID: string): boolean;
  /** False when it could not be kept: then the chat must read nothing. */
  markRead(sessionID: string): boolean;
  allowSite(sessionID: string, site: string): void;
  forget(sessionID: string): void;
  /** A copied chat knows what its source knew. */
  inherit(sourceID: string, forkID: string, sourceHasRead: boolean): void;
}

interface BrowserReadsDeps {
  readonly file: string;
  onChange(snapshot: BrowserReadsSnapshot): void;
  readonly logger: Logger;
}

interface Reads {
  /** Nobody knows any more which chats have read pages: all count as if they had. */
  readonly everyThread: boolean;
  readonly threads: ReadonlyMap<string, readonly string[]>;
}

type Threads = Map<string, readonly string[]>;

const storedSchema = z
  .object({ version: z.literal(1), everyThread: z.boolean(), threads: z.record(z.string(), z.array(z.unknown())) })
  .transform(({ everyThread, threads }): Reads => {
    const sites = Object.entries(threads).map(([id, entries]) => [id, entries.filter(isSiteName)] as const);
    return { everyThread, threads: new Map(sites) };
  });

export function createBrowserReads({ file, onChange, logger }: BrowserReadsDeps): BrowserReads {
  /** Null while the file can't be opened, and is to be tried again. */
  let reads: Reads | null = null;
  let revision = 0;
  let isSaved = true;
  /** What has happened to the chats since it couldn't be opened. */
  let missed: ((threads: Threads) => boolean)[] | null = null;

  const snapshot = (): BrowserReadsSnapshot => {
    const { everyThread, threads } = known() ?? UNKNOWN;
    return { revision, everyThread, threads: Object.fromEntries(threads) };
  };
  const read = (): Reads | null => {
    let lost: Reads | null = NOTHING_READ;
    const stored = readStoredJson(file, storedSchema, (how) => {
      logger.warn(`Browser reads record is ${how}; every thread counts as having read a page`);
      lost = how === 'unopened' ? null : UNKNOWN;
    });
    return stored ?? lost;
  };
  const known = () => {
    if (reads) return reads;
    const opened = read();
    if (!opened) {
      missed ??= [];
      return null;
    }
    reads = opened;
    // What is lost must not seem to be a new beginning at the next start.
    if (opened === UNKNOWN) isSaved = save(opened);
    if (missed) {
      for (const change of missed) apply(change);
      missed = null;
      announce();
    }
    return reads;
  };
  const announce = () => {
    revision += 1;
    onChange(snapshot());
  };
  /** The window hears of it first: it must know before a page's text reaches the model. */
  const apply = (change: (threads: Threads) => boolean) => {
    const before = known();
    if (!before) {
      missed?.push(change);
      return false;
    }
    const threads = new Map(before.threads);
    if (change(threads)) {
      reads = { ...before, threads };
      isSaved = false;
      announce();
    }
    isSaved ||= save(reads ?? before);
    return isSaved;
  };
  const save = ({ everyThread, threads }: Reads) => {
    try {
      writeFileAtomic(file, `${JSON.stringify({ version: 1, everyThread, threads: Object.fromEntries(threads) })}\n`);
      return true;
    } catch (error) {
      logger.warn('Browser reads record could not be saved', faultKind(error));
      return false;
    }
  };

  return {
    snapshot,
    hasRead(sessionID) {
      const { everyThread, threads } = known() ?? UNKNOWN;
      return everyThread || threads.has(sessionID);
    },
    markRead: (sessionID) =>
      known() !== null && apply((threads) => !threads.has(sessionID) && !!threads.set(sessionID, [])),
    allowSite(sessionID, site) {
      apply((threads) => {
        const sites = threads.get(sessionID) ?? [];
        if (!isSiteName(site) || sites.includes(site) || sites.length >= MAX_SITES_PER_THREAD) return false;
        return !!threads.set(sessionID, [...sites, site]);
      });
    },
    forget(sessionID) {
      apply((threads) => threads.delete(sessionID));
    },
    inherit(sourceID, forkID, sourceHasRead) {
      apply((threads) => {
        const hasRead = sourceHasRead || threads.has(sourceID);
        return hasRead && !threads.has(forkID) && !!threads.set(forkID, []);
      });
    },
  };
}

const NOTHING_READ: Reads = { everyThread: false, threads: new Map() };
const UNKNOWN: Reads = { everyThread: true, threads: new Map() };

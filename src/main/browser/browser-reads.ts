import { z } from 'zod';
import type { BrowserReadsSnapshot } from '../../shared/browser-thread.ts';
import { isSiteName } from '../../shared/site-address.ts';
import { KeptFile } from '../data-folder/kept-file.ts';
import { readStoredJson } from '../data-folder/stored-json.ts';
import type { Logger } from '../log/logger.ts';

const MAX_SITES_PER_THREAD = 200;

/** Which chats have read pages, and on which sites the agent may type there. */
export interface BrowserReads {
  snapshot(): BrowserReadsSnapshot;
  hasRead(sessionID: string): boolean;
  /** False when it could not be kept: then the chat must read nothing. */
  markRead(sessionID: string): boolean;
  allowSite(sessionID: string, site: string): void;
  forget(sessionID: string): void;
  /** A copied chat has read what its source has. False when the next start would not know it. */
  inherit(sourceID: string, forkID: string, sourceHasRead: boolean): boolean;
  /** Writes what isn't on the disk yet. Never fails. */
  flush(): void;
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
  /** What has happened to the chats since it couldn't be opened. */
  let missed: ((threads: Threads) => boolean)[] | null = null;
  const kept = new KeptFile({
    file,
    contents() {
      const { everyThread, threads } = reads ?? UNKNOWN;
      return { version: 1, everyThread, threads: Object.fromEntries(threads) };
    },
    onUnwritten: (reason) => logger.warn(`Browser reads record could not be saved: ${reason}`),
  });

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
    if (opened === UNKNOWN) {
      kept.note();
      kept.save();
    }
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
    if (!before) return void missed?.push(change);
    const threads = new Map(before.threads);
    if (change(threads)) {
      reads = { ...before, threads };
      kept.note();
      announce();
    }
    kept.save();
  };

  const hasRead = (sessionID: string) => {
    const { everyThread, threads } = known() ?? UNKNOWN;
    return everyThread || threads.has(sessionID);
  };

  return {
    snapshot,
    hasRead,
    markRead(sessionID) {
      if (!known()) return false;
      apply((threads) => !threads.has(sessionID) && !!threads.set(sessionID, []));
      return kept.isWritten;
    },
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
        const isReader = sourceHasRead || threads.has(sourceID);
        return isReader && !threads.has(forkID) && !!threads.set(forkID, []);
      });
      return !hasRead(forkID) || (known() !== null && kept.isWritten);
    },
    flush() {
      if (known()) kept.save();
    },
  };
}

const NOTHING_READ: Reads = { everyThread: false, threads: new Map() };
const UNKNOWN: Reads = { everyThread: true, threads: new Map() };

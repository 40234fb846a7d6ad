import type { BrowserReadsSnapshot } from '../../shared/browser-thread.ts';

/** Which chats have read pages, and on which sites the agent may type there. */
export interface BrowserReads {
  snapshot(): BrowserReadsSnapshot;
  allowSite(sessionID: string, site: string): void;
  forget(sessionID: string): void;
  /** A copied chat knows what its source knew. */
  inherit(sourceID: string, forkID: string, sourceHasRead: boolean): void;
}

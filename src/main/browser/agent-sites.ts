import type { BrowserReadsSnapshot } from '../../shared/browser-thread.ts';

/** On which sites the signed-in person lets the agent act. */
export interface AgentSites {
  readonly opened: boolean;
  open(file: string): void;
  close(): void;
  list(): readonly string[];
  allow(site: string): boolean;
  forget(site: string): boolean;
}

/** Which chats have read pages, and on which sites the agent may type there. */
export interface BrowserReads {
  snapshot(): BrowserReadsSnapshot;
  allowSite(sessionID: string, site: string): void;
  forget(sessionID: string): void;
  /** A copied chat knows what its source knew. */
  inherit(sourceID: string, forkID: string, sourceHasRead: boolean): void;
}

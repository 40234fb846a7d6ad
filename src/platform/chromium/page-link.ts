import type { ChannelHub } from '../channels.ts';
import type { Dispose } from '../listeners.ts';
import type { Page } from '../page.ts';
import type { ProtocolSession } from './protocol.ts';

/** The channels' end of one page. */
export interface PageLink {
  push(channel: string, payload?: unknown): void;
  /** Fails every request that still waits for this page. */
  dispose: Dispose;
}

/** The hub as the windows see it: they link each page before its first document loads. */
export interface LinkingChannelHub extends ChannelHub {
  /** `bridge` as in `PageOptions`. Settles when the bridge will run in the next document, before its scripts. */
  link(page: Page, session: ProtocolSession, bridge: string): Promise<PageLink>;
}

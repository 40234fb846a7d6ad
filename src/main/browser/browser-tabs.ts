import type {
  AgentMode,
  Bounds,
  BrowserThread,
  NavigateAction,
  PageSnapshot,
  RecentSite,
} from '../../shared/browser-thread.ts';

/** The browser built into each chat. Operations fail with `BrowserUnavailable` and `TabLimitReached`. */
export interface BrowserTabs {
  open(
    sessionID: string,
    address: string,
    options: { readonly tabId?: string; readonly ifUnresolved?: string },
  ): Promise<BrowserThread>;
  newTab(sessionID: string): Promise<BrowserThread>;
  reopenClosed(sessionID: string): Promise<BrowserThread>;
  openPresetSites(sessionID: string, sites: readonly string[]): Promise<BrowserThread>;
  select(sessionID: string, tabId: string): Promise<BrowserThread>;
  closeTab(sessionID: string, tabId: string): Promise<BrowserThread>;
  thread(sessionID: string): Promise<BrowserThread>;
  /** Which chat the panel shows, and where the panel is. */
  place(sessionID: string | null, bounds: Bounds | null): void;
  snapshot(sessionID: string): Promise<PageSnapshot | null>;
  navigate(sessionID: string, tabId: string, action: NavigateAction): Promise<void>;
  trustCertificate(sessionID: string, tabId: string): Promise<void>;
  outsideAddress(sessionID: string, tabId: string): string | null;
  /** Sites of the other chats; of every chat without one. */
  recentSites(sessionID: string | null): Promise<readonly RecentSite[]>;
  setAgentMode(sessionID: string, mode: AgentMode): void;
  turnStarted(sessionID: string): void;
  turnEnded(sessionID: string, how?: 'end' | 'stop'): void;
  closeThread(sessionID: string): Promise<void>;
  closeAll(): Promise<void>;
  signOutOfSites(): Promise<void>;
  /** The account may be known now. */
  retryAccount(): void;
}

/** The browser can't serve a chat now. */
export class BrowserUnavailable extends Error {
  readonly reason: 'offline' | 'no-window' | 'signed-out';

  constructor(reason: BrowserUnavailable['reason']) {
    super(`The browser is unavailable: ${reason}`);
    this.name = 'BrowserUnavailable';
    this.reason = reason;
  }
}

/** The chat has as many tabs as it may have. */
export class TabLimitReached extends Error {
  constructor() {
    super('The chat has reached its limit of tabs');
    this.name = 'TabLimitReached';
  }
}

/** Longer texts are neither an address nor a question; in a field they would hold the interface up. */
export const MAX_TYPED_LENGTH = 32_768;

export interface BrowserTab {
  readonly id: string;
  readonly url: string;
  /** Where it is to go. Until an answer comes, the page of `url` stays. */
  readonly asked?: string;
  readonly title: string;
  readonly favicon: string | null;
  /** The icon itself, as a data address, once it is loaded. */
  readonly icon: string | null;
  readonly loading: boolean;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  readonly openedBy: 'person' | 'assistant';
  readonly presetSite?: string;
  readonly asleep: boolean;
  readonly failure: string | null;
  /** Nobody has asked for https where this failed. */
  readonly schemeAdded?: boolean;
  readonly certificateUntrusted: boolean;
  readonly blocked: { readonly permission: string; readonly at: number } | null;
  readonly agentWorking: boolean;
  readonly agentWaits: boolean;
  readonly handover: 'save' | null;
}

/** The browser of one chat: its tabs in their order. */
export interface BrowserThread {
  readonly tabs: readonly BrowserTab[];
  readonly activeTabId: string | null;
}

export const EMPTY_BROWSER_THREAD: BrowserThread = { tabs: [], activeTabId: null };

export interface TabRef {
  readonly sessionID: string;
  readonly tabId: string;
}

export const NAVIGATE_ACTIONS = ['back', 'forward', 'reload', 'reload-fresh'] as const;
export type NavigateAction = (typeof NAVIGATE_ACTIONS)[number];

export const AGENT_MODES = ['manual', 'auto'] as const;
export type AgentMode = (typeof AGENT_MODES)[number];

/** Pressed while a page of the browser had the keyboard. */
export type BrowserShortcut = 'address' | 'new-tab' | 'close-tab' | 'reopen-tab' | 'toggle-panel';

export interface Bounds {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  /** Pixels of the display to one of the window. */
  readonly scale?: number;
}

export interface PageSnapshot {
  /** A JPEG picture as a data address. */
  readonly image: string;
  readonly width: number;
  readonly height: number;
}

export interface RecentSite {
  readonly url: string;
  readonly host: string;
  readonly icon: string | null;
}

/** Which chats have read pages, and on which sites the agent may type there. */
export interface BrowserReadsSnapshot {
  readonly revision: number;
  readonly everyThread: boolean;
  readonly threads: Readonly<Record<string, readonly string[]>>;
}

import type { ToolPicture } from '../../../platform/web/page-tools.ts';
import type { Result } from '../../../shared/result.ts';
import type { TabHands } from './page-acts.ts';
import type { PageLink } from './page-link.ts';

/**
 * What the agent's tools can do with the tabs of a chat. Operations fail with `BrowserUnavailable`, and with the errors
 * of `stop-errors.ts` when the call, the tab or the person ends them. After «Стоп» each is refused until the next turn.
 */
export interface AgentTabs {
  list(sessionID: string, signal?: AbortSignal): Promise<readonly TabSummary[]>;
  /** In a new tab of the agent's own, empty without an address. Fails with `TabLimitReached`. */
  openForAgent(sessionID: string, address: string | null, signal?: AbortSignal): Promise<MovedTab>;
  /** Null for an unknown tab. */
  navigateForAgent(
    sessionID: string,
    tabId: string,
    target: NavigationTarget,
    signal?: AbortSignal,
  ): Promise<MovedTab | 'resends-form' | 'no-history' | null>;
  /** The whole document, without what the person typed as a secret. Null for a tab without a page. */
  text(sessionID: string, tabId: string, signal?: AbortSignal): Promise<TabText | null>;
  /** Null for a tab without a page. Fails with `SecretsNotMasked`. */
  screenshot(sessionID: string, tabId: string, signal?: AbortSignal): Promise<TabPicture | null>;
  /**
   * Work on a page that ends with `PersonTookOver` as soon as the person touches it, with `PageDialogOpen` when the page
   * asks them something, and with `TabClosed` when it goes. `preempt` false: their touch doesn't end it.
   */
  holdTab<Result>(
    sessionID: string,
    tabId: string,
    work: (signal: AbortSignal) => Promise<Result>,
    signal?: AbortSignal,
    preempt?: boolean,
  ): Promise<Result>;
  /**
   * One act on a page: it waits for the one before, and ends like work of `holdTab`. Whatever ends it, the page is left
   * with no button and no key held down. Null for a tab without a page.
   */
  actOn<Result>(
    sessionID: string,
    tabId: string,
    work: (hands: TabHands, signal: AbortSignal) => Promise<Result>,
    signal?: AbortSignal,
  ): Promise<Result | null>;
  /** The link to the page's scripts: one object as long as the page lives. Null for a tab without a page. */
  link(sessionID: string, tabId: string): PageLink | null;
  /** The person sees the agent at work in the tab until the returned function is called, and a moment longer. */
  agentAtWork(sessionID: string, tabId: string): () => void;
  isLoading(sessionID: string, tabId: string): boolean;
}

export interface TabSummary {
  readonly id: string;
  readonly url: string;
  /** At which site the agent acts here: a blank page belongs to the one that writes it. */
  readonly siteAddress: string;
  readonly title: string;
  readonly openedBy: 'person' | 'assistant';
  /** The agent has moved it or acted in it. */
  readonly steered: boolean;
  /** The host that the person chose for it. */
  readonly personSite: string | null;
  /** Where the agent works when it names no tab. */
  readonly active: boolean;
  readonly loaded: boolean;
  readonly failure: string | null;
}

export type NavigationTarget = { readonly url: string } | { readonly move: 'back' | 'forward' | 'reload' };

export interface MovedTab {
  readonly tab: TabSummary;
  /** False: it still loads. */
  readonly settled: boolean;
}

export type TabText =
  | { readonly pdf: false; readonly url: string; readonly text: string; readonly source: string }
  /** As Markdown; the reason is for the model. */
  | { readonly pdf: true; readonly url: string; readonly document: Result<string> };

/** What the person would see of the page. */
export interface TabPicture extends ToolPicture {
  readonly url: string;
}

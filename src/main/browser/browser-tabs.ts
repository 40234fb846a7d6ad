import type { WebInput } from '../../platform/messages/web-view.ts';
import type { WebFrame } from '../../platform/web/web-pages.ts';
import type {
  AgentMode,
  Bounds,
  BrowserThread,
  NavigateAction,
  PageSnapshot,
  RecentSite,
} from '../../shared/browser-thread.ts';
import { messageOf } from '../../shared/message-of.ts';
import { accountFolder } from '../data-folder/account-paths.ts';
import { AccountBrowser, type AccountBrowserDeps, type OpenOptions, type ShownPage } from './account-browser.ts';
import { AgentStage } from './agent/agent-stage.ts';
import type { AgentTabs } from './agent/agent-tabs.ts';
import { CallStopped, throwIfStopped } from './agent/stop-errors.ts';
import type { PanelPlace } from './awake-tabs.ts';
import { BrowserUnavailable } from './browser-refusals.ts';
import { forgetOnDisk } from './tabs-file.ts';

const BROWSER_LOOKUP_RETRY_PAUSE_MS = 5000;

/** What the agent's browser must know of a chat's turns. */
export interface AgentTurns {
  setMode(sessionID: string, mode: AgentMode): void;
  started(sessionID: string): void;
  /** "stop": by the person. What the agent still asks for in that turn is refused. */
  ended(sessionID: string, how?: 'end' | 'stop'): void;
}

/** The browser built into each chat. Operations fail with `BrowserUnavailable` and `TabLimitReached`. */
export interface BrowserTabs {
  readonly agent: AgentTabs;
  readonly turns: AgentTurns;
  open(sessionID: string, address: string, options: OpenOptions): Promise<BrowserThread>;
  newTab(sessionID: string): Promise<BrowserThread>;
  reopenClosed(sessionID: string): Promise<BrowserThread>;
  openPresetSites(sessionID: string, sites: readonly string[]): Promise<BrowserThread>;
  select(sessionID: string, tabId: string): Promise<BrowserThread>;
  closeTab(sessionID: string, tabId: string): Promise<BrowserThread>;
  /** Null while nobody knows whose tabs they are; the chat is told of as soon as that is known. */
  thread(sessionID: string): Promise<BrowserThread | null>;
  /** Which chat the panel shows, and where the panel is. */
  place(sessionID: string | null, bounds: Bounds | null): void;
  /** The page before the person, and where it lies in the window. */
  shownPage(): ShownPage | null;
  snapshot(sessionID: string): Promise<PageSnapshot | null>;
  input(sessionID: string, tabId: string, inputs: readonly WebInput[]): void;
  /** What the panel draws after the frame of that number; null where there is no page. */
  nextFrame(tabId: string, after: number, signal: AbortSignal): Promise<WebFrame | null>;
  navigate(sessionID: string, tabId: string, action: NavigateAction): Promise<void>;
  trustCertificate(sessionID: string, tabId: string): Promise<void>;
  outsideAddress(sessionID: string, tabId: string): string | null;
  /** Sites of the other chats; of every chat without one. */
  recentSites(sessionID: string | null): Promise<readonly RecentSite[]>;
  /** The chat is gone for good. */
  closeThread(sessionID: string): Promise<void>;
  /** The person leaves. Never fails. */
  closeAll(): Promise<void>;
  /** The program ends: nobody is given tabs any more. */
  dispose(): Promise<void>;
  signOutOfSites(): Promise<void>;
  /** The account may be known now. */
  retryAccount(): void;
  /** Nobody is signed in any more, or somebody is, perhaps over another person: the pages wait for whose they are. */
  personChanged(): void;
  /** Writes at once what isn't on the disk yet. */
  saveNow(): void;
}

interface BrowserTabsDeps extends Omit<AccountBrowserDeps, 'folder' | 'agentStage'> {
  readonly dataFolder: string;
  /** Who is signed in; fails with `BrowserUnavailable`. */
  accountId(): Promise<string>;
}

interface Seat {
  readonly accountId: string;
  readonly browser: AccountBrowser;
}

export function createBrowserTabs({ dataFolder, accountId, ...deps }: BrowserTabsDeps): BrowserTabs {
  const { logger, notices } = deps;
  let seat: Seat | null = null;
  /** Waits for the same person; another one must see nothing of it. */
  let parked: Seat | null = null;
  let lookup: Promise<AccountBrowser> | null = null;
  let failedAt = Number.NEGATIVE_INFINITY;
  let disposed = false;
  /** Rises as people come and go: what was begun for one belongs to nobody afterwards. */
  let changes = 0;
  let ending: Promise<void> = Promise.resolve();
  let panel: PanelPlace | null = null;
  const agentStage = new AgentStage();
  /** Chats whose last turn the person has stopped. */
  const stopped = new Set<string>();
  /** Chats whose tabs somebody has asked for in vain. */
  const awaited = new Set<string>();

  const present = () => (seat ?? parked)?.browser;
  const endBrowsers = () => {
    const left = [seat, parked];
    seat = null;
    parked = null;
    // One profile takes one process.
    const ended = left.map((one) =>
      one?.browser.end().catch((error: unknown) => {
        logger.warn(`A browser did not end cleanly: ${messageOf(error)}`);
      }),
    );
    ending = Promise.all([ending, ...ended]).then(() => {});
    return ending;
  };

  const takeSeat = async (): Promise<AccountBrowser> => {
    const before = changes;
    try {
      const id = await accountId();
      if (parked && parked.accountId !== id) void endBrowsers();
      await ending;
      if (changes !== before) throw new BrowserUnavailable('signed-out');
      seat = parked ?? {
        accountId: id,
        browser: new AccountBrowser({ ...deps, agentStage, folder: accountFolder(dataFolder, id) }),
      };
      parked = null;
    } catch (error) {
      if (error instanceof BrowserUnavailable && error.reason === 'signed-out') throw error;
      if (!(error instanceof BrowserUnavailable)) {
        logger.warn(`Browser account could not be looked up: ${messageOf(error)}`);
      }
      if (changes === before) failedAt = performance.now();
      throw new BrowserUnavailable('offline');
    }
    const { browser } = seat;
    browser.place(panel);
    for (const sessionID of awaited) notices.threadChanged(sessionID, browser.thread(sessionID));
    awaited.clear();
    return browser;
  };

  const state = async (): Promise<AccountBrowser> => {
    const before = changes;
    if (disposed) throw new BrowserUnavailable('signed-out');
    if (!seat && !lookup) {
      if (performance.now() - failedAt < BROWSER_LOOKUP_RETRY_PAUSE_MS) throw new BrowserUnavailable('offline');
      const begun = takeSeat().finally(() => {
        if (lookup === begun) lookup = null;
      });
      lookup = begun;
    }
    const browser = seat?.browser ?? (await lookup!);
    await browser.ready;
    if (changes !== before) throw new BrowserUnavailable('signed-out');
    return browser;
  };

  const agentIn = async (sessionID: string, signal: AbortSignal | undefined) => {
    const check = () => {
      throwIfStopped(signal);
      if (stopped.has(sessionID)) throw new CallStopped();
    };
    check();
    const { agent } = await state();
    check();
    return agent;
  };
  const agent: AgentTabs = {
    list: async (chat, signal) => (await agentIn(chat, signal)).list(chat),
    openForAgent: async (chat, address, signal) => (await agentIn(chat, signal)).openForAgent(chat, address, signal),
    navigateForAgent: async (chat, tab, target, signal) =>
      (await agentIn(chat, signal)).navigateForAgent(chat, tab, target, signal),
    text: async (chat, tab, signal) => (await agentIn(chat, signal)).text(chat, tab, signal),
    screenshot: async (chat, tab, signal) => (await agentIn(chat, signal)).screenshot(chat, tab, signal),
    holdTab: async (chat, tab, work, signal, preempt) =>
      (await agentIn(chat, signal)).holdTab(chat, tab, work, signal, preempt),
    actOn: async (chat, tab, work, signal) => (await agentIn(chat, signal)).actOn(chat, tab, work, signal),
    link: (chat, tab) => seat?.browser.agent.link(chat, tab) ?? null,
    agentAtWork: (chat, tab) => seat?.browser.agent.agentAtWork(chat, tab) ?? (() => {}),
    isLoading: (chat, tab) => seat?.browser.agent.isLoading(chat, tab) ?? false,
  };
  const turns: AgentTurns = {
    setMode: (sessionID, mode) => agentStage.setMode(sessionID, mode),
    started(sessionID) {
      stopped.delete(sessionID);
      present()?.agent.turnStarted(sessionID);
    },
    ended(sessionID, how = 'end') {
      if (how === 'stop') stopped.add(sessionID);
      agentStage.turnEnded(sessionID);
      present()?.agent.turnEnded(sessionID, how);
    },
  };

  const closeAll = () => {
    changes += 1;
    lookup = null;
    failedAt = Number.NEGATIVE_INFINITY;
    awaited.clear();
    // The window will show another page.
    panel = null;
    return endBrowsers();
  };

  const retryAccount = () => {
    failedAt = Number.NEGATIVE_INFINITY;
    // Somebody waits for their tabs, or another one's pages must go.
    if (awaited.size > 0 || parked) state().catch(() => {});
  };

  return {
    agent,
    turns,
    open: async (sessionID, address, options) => (await state()).open(sessionID, address, options),
    newTab: async (sessionID) => (await state()).newTab(sessionID),
    reopenClosed: async (sessionID) => (await state()).reopenClosed(sessionID),
    openPresetSites: async (sessionID, sites) => (await state()).openPresetSites(sessionID, sites),
    select: async (sessionID, tabId) => (await state()).select(sessionID, tabId),
    closeTab: async (sessionID, tabId) => (await state()).closeTab(sessionID, tabId),
    async thread(sessionID) {
      try {
        return (await state()).thread(sessionID);
      } catch (error) {
        if (!(error instanceof BrowserUnavailable)) throw error;
        logger.info('Browser tabs are not known yet', { reason: error.reason });
        awaited.add(sessionID);
        return null;
      }
    },
    place(sessionID, bounds) {
      panel = sessionID !== null && bounds ? { sessionID, bounds } : null;
      seat?.browser.place(panel);
    },
    shownPage: () => seat?.browser.shownPage() ?? null,
    snapshot: async (sessionID) => seat?.browser.snapshot(sessionID) ?? null,
    input: (sessionID, tabId, inputs) => seat?.browser.input(sessionID, tabId, inputs),
    nextFrame: async (tabId, after, signal) => seat?.browser.nextFrame(tabId, after, signal) ?? null,
    navigate: async (sessionID, tabId, action) => (await state()).navigate(sessionID, tabId, action),
    trustCertificate: async (sessionID, tabId) => (await state()).trustCertificate(sessionID, tabId),
    outsideAddress: (sessionID, tabId) => seat?.browser.address(sessionID, tabId) ?? null,
    recentSites: async (sessionID) => (await state()).recentSites(sessionID),
    async closeThread(sessionID) {
      awaited.delete(sessionID);
      stopped.delete(sessionID);
      agentStage.forget(sessionID);
      const browser = present() ?? (await lookup?.catch(() => null));
      // It may be a chat of somebody who has just left.
      if (!browser?.closeThread(sessionID)) forgetOnDisk(dataFolder, sessionID, logger);
    },
    closeAll,
    dispose() {
      disposed = true;
      return closeAll();
    },
    signOutOfSites: async () => (await state()).signOutOfSites(),
    retryAccount,
    personChanged() {
      changes += 1;
      lookup = null;
      parked = seat ?? parked;
      seat = null;
      parked?.browser.place(null);
      if (panel) awaited.add(panel.sessionID);
      retryAccount();
    },
    saveNow: () => present()?.saveNow(),
  };
}

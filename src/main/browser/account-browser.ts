import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import type { WebInput, WebViewNews } from '../../platform/messages/web-view.ts';
import type { WebBrowser, WebFrame, WebPage, WebPages } from '../../platform/web/web-pages.ts';
import {
  type Bounds,
  type BrowserThread,
  EMPTY_BROWSER_THREAD,
  type NavigateAction,
  type PageSnapshot,
  type RecentSite,
} from '../../shared/browser-thread.ts';
import type { Logger } from '../log/logger.ts';
import type { AgentStage } from './agent/agent-stage.ts';
import { AgentWork } from './agent/agent-work.ts';
import type { PageLink } from './agent/page-link.ts';
import type { PdfSource } from './agent/pdf-readings.ts';
import type { AskPerson } from './ask-person.ts';
import { AwakeTabs, type PanelPlace } from './awake-tabs.ts';
import { BrowserUnavailable } from './browser-refusals.ts';
import { ChatTabs } from './chat-tabs.ts';
import { createWebFences } from './fences/web-fences.ts';
import { isKnownHost } from './is-known-host.ts';
import { KeptTabs } from './kept-tabs.ts';
import { createSiteIcons, type SiteIcons } from './site-icons.ts';
import { BLANK, Tab, type TabHost, type TabOrigin } from './tab.ts';
import { createTabGuard } from './tab-guard.ts';
import { isRestorableUrl, type StoredThread, tabsFile } from './tabs-file.ts';
import { TrustedCertificates } from './trusted-certificates.ts';
import type { TypedAddress } from './typed-address.ts';

const CHANGE_DELAY_MS = 75;
const MAX_RECENT_SITES = 4;

/** What the window hears of the tabs. */
export interface TabNotices {
  threadChanged(sessionID: string, thread: BrowserThread): void;
  view(tabId: string, news: WebViewNews): void;
  /** The agent wants the person to see the chat's browser. */
  agentOpened(sessionID: string): void;
}

export interface AccountBrowserDeps {
  /** Holds the list of tabs and all that sites store. */
  readonly folder: string;
  readonly webPages: WebPages;
  /** Those that sites are asked to speak, the preferred first. */
  readonly languages: readonly string[];
  readonly askPerson: AskPerson;
  readonly notices: TabNotices;
  readonly agentStage: AgentStage;
  readonly convertPdf: PdfSource['convert'];
  readonly logger: Logger;
}

export interface ShownPage {
  /** In pixels of the window. */
  readonly bounds: Bounds;
  readonly link: PageLink;
}

/** The browser of one account: the tabs of all its chats, and the pages of those that are awake. */
export class AccountBrowser {
  readonly agent: AgentWork;
  readonly #deps: AccountBrowserDeps;
  readonly #browser: WebBrowser;
  readonly #kept: KeptTabs;
  readonly #chats = new Map<string, ChatTabs>();
  readonly #awake = new AwakeTabs({
    frontOf: (sessionID) => this.#chats.get(sessionID)?.active ?? null,
    isOpen: (tab) => this.#chatOf(tab) !== undefined,
    engaged: () => this.agent.engaged,
    isAtWork: (tab) => this.agent.isAtWork(tab),
    holdsWork: (tab) => this.agent.holdsWork(tab),
    mayWake: () => this.#signingOut === null,
    onAsleep: (tab) => this.#push(this.#chatOf(tab)),
  });
  readonly #certificates = new TrustedCertificates();
  readonly #icons: SiteIcons;
  /** Sets the tabs of this run apart from those that are restored. */
  readonly #run = randomBytes(3).toString('hex');
  #tabsMade = 0;
  #hasRun = false;
  #signingOut: Promise<void> | null = null;
  readonly #deleted = new Set<string>();
  #ended = false;
  readonly #changed = new Set<string>();
  #pushTimer: NodeJS.Timeout | undefined;

  readonly #host: TabHost = {
    openPage: () => {
      this.#hasRun = true;
      return this.#browser.openPage();
    },
    onChanged: (tab, what) => this.#noteChange(this.#chatOf(tab), what),
    onView: (tab, news) => this.#deps.notices.view(tab.id, news),
    onOpened: (opener, page, address) => this.#adopt(opener, page, address),
    onLink: (opener, address) => this.#openBehind(opener, address),
    onClosed: (tab) => {
      tab.hand.windowClosed();
      this.#closedByPage(tab);
    },
  };

  constructor(deps: AccountBrowserDeps) {
    const { folder, webPages, languages, askPerson, logger } = deps;
    this.#deps = deps;
    this.#browser = webPages.openBrowser({
      profile: join(folder, 'browser'),
      languages,
      guard: createTabGuard({
        fences: createWebFences({ reach: webPages.reach, log: logger }),
        askPerson,
        certificates: this.#certificates,
        logger,
        tabs: () => this.#awake.tabs,
        isOnScreen: (tab) => tab === this.#awake.shown,
        hasRoomBeside: (tab) => this.#chatOf(tab)?.isFull === false,
        onNothingToShow: (tab) => {
          if (tab.isEmpty && tab.openedFrom) this.#closedByPage(tab);
        },
      }),
    });
    this.#icons = createSiteIcons({
      read: (address, limits) => this.#browser.read(address, limits),
      onLoaded: (address) => {
        for (const chat of this.#chats.values()) if (chat.tabs.some(({ icon }) => icon === address)) this.#push(chat);
      },
      logger,
    });
    this.agent = new AgentWork({
      tabs: {
        find: (sessionID) => this.#chats.get(sessionID),
        add: (sessionID) => {
          const chat = this.#chat(sessionID);
          const tab = this.#add(chat, { openedBy: 'assistant' });
          this.#awake.touch(tab);
          return { chat, tab };
        },
        isOnScreen: (tab) => tab === this.#awake.shown,
        isWatched: (chat) => this.#awake.shows(chat.sessionID) && chat.active !== null,
        bringForward: (chat, tab) => void this.#bringForward(chat, tab),
        used: (tab) => this.#awake.touch(tab),
        changed: (tab) => this.#noteChange(this.#chatOf(tab)),
        showPanel: deps.notices.agentOpened,
      },
      stage: deps.agentStage,
      read: (address, limits) => this.#browser.read(address, limits),
      convert: deps.convertPdf,
      logger,
    });
    this.#kept = new KeptTabs({
      file: tabsFile(folder),
      threads: () => Array.from(this.#chats.values(), (chat) => [chat.sessionID, chat.stored] as const),
      restore: (sessionID, thread) => this.#restore(sessionID, thread),
      logger,
    });
    this.#kept.restore();
  }

  get #logger(): Logger {
    return this.#deps.logger;
  }

  /** Settles when tabs can be opened; all pages go while the person is being signed out of the sites. */
  get ready(): Promise<void> {
    return this.#signingOut ?? Promise.resolve();
  }

  thread(sessionID: string): BrowserThread {
    const chat = this.#chats.get(sessionID);
    if (!chat) return EMPTY_BROWSER_THREAD;
    const tabs = chat.tabs.map((tab) =>
      tab.describe({
        // No process is started for icons alone.
        icon: this.#hasRun ? this.#icons.get(tab.icon) : null,
        certificateUntrusted: this.#certificates.covers(tab.url),
        ...this.agent.signs(tab),
      }),
    );
    return { tabs, activeTabId: chat.active?.id ?? null };
  }

  place(panel: PanelPlace | null): void {
    this.#awake.place(panel);
    this.#arrange();
  }

  async open(
    sessionID: string,
    address: string,
    { tabId, ifUnresolved, schemeAdded }: OpenOptions,
  ): Promise<BrowserThread> {
    const { webPages, logger } = this.#deps;
    const isKnown = ifUnresolved === undefined || (await isKnownHost(address, webPages.reach, logger));
    if (this.#ended) throw new BrowserUnavailable('signed-out');
    const chat = this.#chat(sessionID);
    const tab = (tabId !== undefined && chat.find(tabId)) || this.#add(chat, { openedBy: 'person' });
    tab.hand.personLeads();
    chat.activate(tab);
    this.#awake.touch(tab);
    // Shown before it loads, one that sleeps would load its old address, too.
    tab.load(isKnown ? address : ifUnresolved, schemeAdded);
    return this.thread(sessionID);
  }

  newTab(sessionID: string): BrowserThread {
    const chat = this.#chat(sessionID);
    return this.#bringForward(chat, this.#add(chat, { openedBy: 'person' }));
  }

  select(sessionID: string, tabId: string): BrowserThread {
    const chat = this.#chats.get(sessionID);
    const tab = chat?.find(tabId);
    return chat && tab && (tab !== chat.active || tab !== chat.agentTab)
      ? this.#bringForward(chat, tab)
      : this.thread(sessionID);
  }

  closeTab(sessionID: string, tabId: string): BrowserThread {
    const chat = this.#chats.get(sessionID);
    const tab = chat?.find(tabId);
    if (!chat || !tab) return this.thread(sessionID);
    const { url, openedBy, presetSite, hand } = tab;
    const place = chat.tabs.indexOf(tab);
    if (url !== '') chat.closed.remember({ url, openedBy, presetSite, steered: hand.steered, place });
    return this.#remove(chat, tab);
  }

  reopenClosed(sessionID: string): BrowserThread {
    const chat = this.#chats.get(sessionID);
    chat?.checkRoom();
    const closed = chat?.closed.take();
    if (!chat || !closed) return this.thread(sessionID);
    const tab = this.#add(chat, closed, { place: closed.place });
    return this.#bringForward(chat, tab);
  }

  /** The first of those that are missing comes to the front; the others load when they are shown. */
  openPresetSites(sessionID: string, sites: readonly string[]): BrowserThread {
    const chat = this.#chat(sessionID);
    const missing = [...new Set(sites)].filter(
      (site) => isRestorableUrl(site) && !chat.tabs.some(({ presetSite }) => presetSite === site),
    );
    chat.checkRoom(missing.length);
    const tabs = missing.map((site) => this.#add(chat, { openedBy: 'person', url: site, presetSite: site }));
    return tabs[0] ? this.#bringForward(chat, tabs[0]) : this.thread(sessionID);
  }

  navigate(sessionID: string, tabId: string, action: NavigateAction): void {
    const tab = this.#find(sessionID, tabId);
    tab?.hand.personMoves();
    tab?.navigate(action);
  }

  /** The person vouches for the certificate that the shown tab failed on. */
  trustCertificate(sessionID: string, tabId: string): void {
    const tab = this.#find(sessionID, tabId);
    const refused = tab?.refusedCertificate;
    if (!tab?.failure?.startsWith('ERR_CERT_') || !refused) return;
    if (!URL.canParse(tab.url) || new URL(tab.url).hostname !== refused.host) return;
    this.#certificates.trust(refused.host, refused.fingerprint);
    this.#logger.info('Person accepted an unverified certificate of a browser tab site');
    tab.load(tab.url);
  }

  address(sessionID: string, tabId: string): string | null {
    return this.#find(sessionID, tabId)?.url || null;
  }

  recentSites(sessionID: string | null): readonly RecentSite[] {
    const own = this.#chats.get(sessionID ?? '')?.tabs ?? [];
    const restored = [...this.#chats.values()].flatMap(({ tabs }) => tabs);
    const sites = new Map<string, RecentSite>();
    for (const tab of new Set([...this.#awake.latestFirst, ...restored])) {
      if (own.includes(tab) || !isRestorableUrl(tab.url)) continue;
      const { origin, host } = new URL(tab.url);
      if (sites.has(host)) continue;
      sites.set(host, { url: `${origin}/`, host, icon: this.#hasRun ? this.#icons.get(tab.icon) : null });
      if (sites.size === MAX_RECENT_SITES) break;
    }
    return [...sites.values()];
  }

  shownPage(): ShownPage | null {
    const { panel, shown } = this.#awake;
    const link = panel && shown?.failure === null && this.agent.link(panel.sessionID, shown.id);
    return link ? { bounds: panel.bounds, link } : null;
  }

  async snapshot(sessionID: string): Promise<PageSnapshot | null> {
    return this.#awake.shows(sessionID) ? ((await this.#awake.shown?.capture()) ?? null) : null;
  }

  input(sessionID: string, tabId: string, inputs: readonly WebInput[]): void {
    this.#find(sessionID, tabId)?.input(inputs);
  }

  async nextFrame(tabId: string, after: number, signal: AbortSignal): Promise<WebFrame | null> {
    const tab = this.#awake.tabs.find(({ id }) => id === tabId);
    return tab ? tab.nextFrame(after, signal) : null;
  }

  /** The chat is gone for good. False when it had no tabs here. */
  closeThread(sessionID: string): boolean {
    this.#deleted.add(sessionID);
    const chat = this.#chats.get(sessionID);
    if (!chat) return false;
    for (const tab of chat.tabs) this.#drop(tab);
    this.#chats.delete(sessionID);
    this.#arrange();
    this.saveNow();
    this.#push(chat);
    return true;
  }

  /** Those in front come back at once, the others when they are shown. */
  async signOutOfSites(): Promise<void> {
    const awake = this.#awake.tabs;
    for (const tab of awake) tab.sleep();
    const signingOut = this.#browser.forgetSites();
    this.#signingOut = signingOut.catch(() => {});
    try {
      await signingOut;
      this.#logger.info('Person signed out of every site in the browser');
    } finally {
      this.#signingOut = null;
      for (const tab of awake) this.#noteChange(this.#chatOf(tab));
    }
  }

  saveNow(): void {
    this.#kept.saveNow();
  }

  /** Its tabs stay on the disk for when the account comes back. */
  async end(): Promise<void> {
    this.#ended = true;
    this.saveNow();
    this.#kept.stop();
    clearTimeout(this.#pushTimer);
    for (const tab of this.#awake.tabs) tab.sleep();
    for (const sessionID of this.#chats.keys()) this.#deps.notices.threadChanged(sessionID, EMPTY_BROWSER_THREAD);
    this.#chats.clear();
    await this.#browser.end();
  }

  #arrange(): void {
    this.#awake.arrange();
    this.agent.shownChanged();
    this.#deps.agentStage.changed();
  }

  #noteChange(chat: ChatTabs | undefined, what?: 'looks'): void {
    if (!chat) return;
    this.#arrange();
    if (what === 'looks') this.#kept.saveLater();
    else this.#kept.saveSoon();
    this.#push(chat);
  }

  #push(chat: ChatTabs | undefined): void {
    if (!chat) return;
    this.#changed.add(chat.sessionID);
    this.#pushTimer ??= setTimeout(() => {
      this.#pushTimer = undefined;
      const changed = [...this.#changed];
      this.#changed.clear();
      for (const sessionID of changed) this.#deps.notices.threadChanged(sessionID, this.thread(sessionID));
    }, CHANGE_DELAY_MS).unref();
  }

  #restore(sessionID: string, { tabs, active }: StoredThread): void {
    if (this.#deleted.has(sessionID)) return;
    const chat = this.#chat(sessionID);
    const isNew = chat.tabs.length === 0;
    for (const [place, record] of tabs.entries()) {
      if (!chat.isFull) chat.add(new Tab(this.#host, record), place);
    }
    const front = chat.find(active ?? '') ?? chat.tabs[0];
    if (isNew && front) chat.activate(front);
    this.#push(chat);
  }

  #chat(sessionID: string): ChatTabs {
    if (this.#deleted.has(sessionID)) throw new Error('The chat is deleted');
    const chat = this.#chats.get(sessionID) ?? new ChatTabs(sessionID);
    this.#chats.set(sessionID, chat);
    return chat;
  }

  #chatOf(tab: Tab): ChatTabs | undefined {
    return [...this.#chats.values()].find(({ tabs }) => tabs.includes(tab));
  }

  #find(sessionID: string, tabId: string): Tab | undefined {
    return this.#chats.get(sessionID)?.find(tabId);
  }

  #add(chat: ChatTabs, origin: Omit<TabOrigin, 'id'>, { place, opener }: { place?: number; opener?: Tab } = {}): Tab {
    chat.checkRoom();
    this.#tabsMade += 1;
    const tab = new Tab(this.#host, { ...origin, id: `tab-${this.#run}-${this.#tabsMade}` }, opener);
    chat.add(tab, place);
    return tab;
  }

  #bringForward(chat: ChatTabs, tab: Tab): BrowserThread {
    chat.activate(tab);
    this.#awake.touch(tab);
    this.#noteChange(chat);
    return this.thread(chat.sessionID);
  }

  #remove(chat: ChatTabs, tab: Tab): BrowserThread {
    this.#drop(tab);
    chat.remove(tab);
    this.#noteChange(chat);
    return this.thread(chat.sessionID);
  }

  #drop(tab: Tab): void {
    tab.sleep();
    this.#awake.forget(tab);
    this.agent.forget(tab);
  }

  #adopt(opener: Tab, page: WebPage, url: string): void {
    const chat = this.#chatOf(opener);
    if (!chat || chat.isFull) {
      this.#logger.warn('Closed a new window that came after its tab changed');
      page.close();
      return;
    }
    // Until a document arrives, it shows what its opener writes there, whatever the address.
    const tab = this.#add(chat, { openedBy: opener.openedBy, url: BLANK }, { opener });
    tab.adopt(page, url);
    if (opener === chat.active) this.#bringForward(chat, tab);
    else this.#openedBehind(chat, tab);
  }

  /** By a page in which the agent works while the person looks at another one. */
  #openedBehind(chat: ChatTabs, tab: Tab): void {
    chat.workBehind(tab);
    this.#awake.touch(tab);
    this.#noteChange(chat);
  }

  #openBehind(opener: Tab, address: string): void {
    const chat = this.#chatOf(opener);
    if (!chat || chat.isFull) return;
    const tab = this.#add(chat, { openedBy: opener.openedBy }, { opener });
    this.#awake.touch(tab);
    tab.load(address);
  }

  #closedByPage(tab: Tab): void {
    const chat = this.#chatOf(tab);
    if (!chat) return;
    const wasInFront = chat.active === tab;
    this.#remove(chat, tab);
    const { openedFrom } = tab;
    if (wasInFront && openedFrom && chat.tabs.includes(openedFrom)) this.#bringForward(chat, openedFrom);
  }
}

export interface OpenOptions extends Omit<TypedAddress, 'url'> {
  readonly tabId?: string;
}

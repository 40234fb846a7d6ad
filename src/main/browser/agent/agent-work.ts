/*
 * Carries out the agent's operations in the tabs of one account. A call that moves or acts in a
 * tab first waits on the stage, makes sure that the tab is still there, and then runs through
 * `tab.calls`, where the person's touch, a stop or the caller's signal can end it. Reading skips
 * the stage. Which tabs are engaged and where the agent went last is kept for one turn, whereas
 * links belong to a page, so another page in the same tab gets another link.
 */
import type { WebPage } from '../../../platform/web/web-pages.ts';
import type { BrowserTab } from '../../../shared/browser-thread.ts';
import { faultKind, type Logger } from '../../log/logger.ts';
import { pause } from '../../time/clock.ts';
import { TabLimitReached } from '../browser-refusals.ts';
import type { ChatTabs } from '../chat-tabs.ts';
import type { Tab } from '../tab.ts';
import { AgentPresence } from './agent-presence.ts';
import type { AgentStage } from './agent-stage.ts';
import type { AgentTabs, MovedTab, NavigationTarget, TabPicture, TabSummary, TabText } from './agent-tabs.ts';
import { comesToRest } from './come-to-rest.ts';
import type { HandoffDesk } from './handoff-desk.ts';
import { SecretsNotMasked } from './masked-picture.ts';
import type { TabHands } from './page-acts.ts';
import { type OwnedPageLink, openPageLink } from './page-link.ts';
import { PdfReadings, type PdfSource } from './pdf-readings.ts';
import { TabClosed } from './stop-errors.ts';

/**
 * Counted in each chat, over the tabs that the assistant opened.
 */
const MAX_AGENT_TABS = 6;
const NAVIGATION_WAIT_MS = 20_000;
const STEP_BEGINS_MS = 1500;
/**
 * Cuts the address that goes out with a text or a picture.
 */
const MAX_SHOWN_ADDRESS = 2000;

/** The tabs of an account, as far as the agent may change them. */
export interface TabsOfAccount {
  find(sessionID: string): ChatTabs | undefined;
  /** In a chat that may have had none. */
  add(sessionID: string): { readonly chat: ChatTabs; readonly tab: Tab };
  isOnScreen(tab: Tab): boolean;
  /** The person has a page of this chat before them. */
  isWatched(chat: ChatTabs): boolean;
  bringForward(chat: ChatTabs, tab: Tab): void;
  /** It isn't the one to lose its page first. */
  used(tab: Tab): void;
  changed(tab: Tab): void;
  /** Opens the browser's panel if the person sees the chat. */
  showPanel(sessionID: string): void;
}

interface AgentWorkDeps extends PdfSource {
  readonly tabs: TabsOfAccount;
  readonly stage: AgentStage;
  readonly logger: Logger;
}

/** What the agent does in the tabs of one account. */
export class AgentWork implements AgentTabs {
  readonly #deps: AgentWorkDeps;
  readonly #presence: AgentPresence<Tab>;
  /** In the present turn of their chat. */
  readonly #engaged = new Set<Tab>();
  /** Where it went last, by chat, in the same turn. */
  readonly #places = new Map<string, Tab>();
  /**
   * How many calls wait for the person in a tab. A tab without any has no entry, because `signs`
   * asks only whether there is one.
   */
  readonly #waiting = new Map<Tab, number>();
  /**
   * Held weakly by page, so a link doesn't outlive its page here and isn't reused for the next
   * one.
   */
  readonly #links = new WeakMap<WebPage, OwnedPageLink>();
  readonly #pdfs: PdfReadings;

  constructor(deps: AgentWorkDeps) {
    this.#deps = deps;
    // `changed` is passed on without its object, so an implementation can't rely on `this`.
    this.#presence = new AgentPresence(deps.tabs.changed);
    this.#pdfs = new PdfReadings(deps);
  }

  get engaged(): readonly Tab[] {
    return [...this.#engaged];
  }

  /**
   * The tab where the agent went last counts for the whole turn, also between two calls when the
   * sign has faded.
   */
  isAtWork(tab: Tab): boolean {
    return this.#presence.working(tab) || [...this.#places.values()].includes(tab);
  }

  holdsWork(tab: Tab): boolean {
    return this.#linkTo(tab)?.holdsWork ?? false;
  }

  /**
   * The loose comparison with null covers a tab without a link as well as a link with no handoff
   * pending.
   */
  signs(tab: Tab): Pick<BrowserTab, 'agentWorking' | 'agentWaits' | 'handover'> {
    return {
      agentWorking: this.#presence.working(tab),
      agentWaits: this.#waiting.has(tab),
      handover: this.#linkTo(tab)?.handoff.pending == null ? null : 'save',
    };
  }

  /** Another tab may be before the person. */
  shownChanged(): void {
    for (const tab of this.#engaged) this.#linkTo(tab)?.life.show(this.#deps.tabs.isOnScreen(tab));
  }

  /**
   * Lifts the refusals that the person's touch has left behind in the chat's tabs.
   */
  turnStarted(sessionID: string): void {
    for (const tab of this.#deps.tabs.find(sessionID)?.tabs ?? []) tab.calls.forgetTouch();
  }

  turnEnded(sessionID: string, how: 'end' | 'stop'): void {
    this.#places.delete(sessionID);
    for (const tab of this.#deps.tabs.find(sessionID)?.tabs ?? []) {
      if (how === 'stop') tab.calls.stopped();
      // A stop reaches every tab of the chat, but only engaged ones have something to put to rest.
      // `delete` tells the two apart and ends the engagement in one step.
      if (!this.#engaged.delete(tab)) continue;
      this.#linkTo(tab)?.rest(how);
      this.#deps.tabs.changed(tab);
    }
  }

  /** It has left its chat. */
  forget(tab: Tab): void {
    this.#engaged.delete(tab);
    for (const [sessionID, place] of this.#places) if (place === tab) this.#places.delete(sessionID);
  }

  async list(sessionID: string): Promise<readonly TabSummary[]> {
    const chat = this.#deps.tabs.find(sessionID);
    return chat ? chat.tabs.map((tab) => summaryOf(chat, tab)) : [];
  }

  async openForAgent(sessionID: string, address: string | null, signal?: AbortSignal): Promise<MovedTab> {
    const { tabs } = this.#deps;
    const own = tabs.find(sessionID)?.tabs.filter(({ openedBy }) => openedBy === 'assistant') ?? [];
    // Refused before `add`, so a call over the limit leaves no empty tab behind. Nothing is
    // awaited in between, so two calls at once can't both take the last place.
    if (own.length >= MAX_AGENT_TABS) throw new TabLimitReached({ agentOnly: true });
    const { chat, tab } = tabs.add(sessionID);
    this.#engaged.add(tab);
    this.#places.set(sessionID, tab);
    // Whoever looks at a page of this chat keeps it. With nobody looking, the new tab may become
    // the front one.
    if (tabs.isWatched(chat)) chat.workBehind(tab);
    else tabs.bringForward(chat, tab);
    if (address === null) tabs.changed(tab);
    else tab.load(address);
    await this.#onStage(chat, tab, signal);
    // The stage also lets go when the person closes the tab during the wait.
    if (!chat.tabs.includes(tab)) throw new TabClosed();
    return tab.calls.run((stop) => settled(chat, tab, stop), signal);
  }

  async navigateForAgent(
    sessionID: string,
    tabId: string,
    target: NavigationTarget,
    signal?: AbortSignal,
  ): Promise<MovedTab | 'resends-form' | 'no-history' | null> {
    const { chat, tab } = this.#find(sessionID, tabId);
    if (!chat || !tab) return null;
    await this.#onStage(chat, tab, signal);
    // A tab closed during the wait is answered like an unknown one.
    if (!chat.tabs.includes(tab)) return null;
    const { move } = 'move' in target ? target : { move: null };
    return tab.calls.run(async (stop) => {
      // Checked after the stage, since the page and its history can change while the call waits. A
      // reload after POST would send the form again; a tab without a page, or with a failed load,
      // isn't held back.
      if (move === 'reload' && tab.page && tab.failure === null && tab.method === 'POST') return 'resends-form';
      if ((move === 'back' || move === 'forward') && !tab.canGo(move)) return 'no-history';
      this.#engaged.add(tab);
      tab.steer();
      if ('url' in target) tab.load(target.url);
      else tab.navigate(target.move);
      // Right after the request the old page isn't loading yet, and without this wait `settled`
      // would take it for the new one.
      if (move === 'back' || move === 'forward') await stepBegins(tab, stop);
      return settled(chat, tab, stop);
    }, signal);
  }

  async text(sessionID: string, tabId: string, signal?: AbortSignal): Promise<TabText | null> {
    const { tab } = this.#find(sessionID, tabId);
    const link = this.link(sessionID, tabId);
    if (!tab?.page || !link) return null;
    const { page, method } = tab;
    const url = tab.url.slice(0, MAX_SHOWN_ADDRESS);
    return tab.calls.run(async (stop) => {
      const read = await link.text();
      if (read.kind === 'text') return { pdf: false, url, text: read.text, source: read.source };
      // The download gets the whole address, not the one shortened for showing.
      return { pdf: true, url, document: await this.#pdfs.read(page, { url: tab.url, method }, stop) };
    }, signal);
  }

  async screenshot(sessionID: string, tabId: string, signal?: AbortSignal): Promise<TabPicture | null> {
    const { tab } = this.#find(sessionID, tabId);
    const link = this.link(sessionID, tabId);
    if (!tab || !link) return null;
    const take = async () => {
      try {
        return { ...(await link.picture()), url: tab.url.slice(0, MAX_SHOWN_ADDRESS) };
      } catch (error) {
        // A picture refused because of secrets isn't logged. Other errors leave their kind in the
        // log, and both reach the caller.
        if (!(error instanceof SecretsNotMasked))
          this.#deps.logger.warn('Browser tab screenshot failed', faultKind(error));
        throw error;
      }
    };
    return tab.calls.run(take, signal);
  }

  async holdTab<Result>(
    sessionID: string,
    tabId: string,
    work: (signal: AbortSignal) => Promise<Result>,
    signal?: AbortSignal,
    preempt = true,
  ): Promise<Result> {
    const { tab } = this.#find(sessionID, tabId);
    // No page is an error here, where `text` and `actOn` answer null, because null could be a
    // result of the work itself.
    if (!tab?.page) throw new TabClosed();
    return tab.calls.run(work, signal, preempt);
  }

  async actOn<Result>(
    sessionID: string,
    tabId: string,
    work: (hands: TabHands, signal: AbortSignal) => Promise<Result>,
    signal?: AbortSignal,
  ): Promise<Result | null> {
    const { chat, tab } = this.#find(sessionID, tabId);
    if (!chat || !tab?.page) return null;
    await this.#onStage(chat, tab, signal);
    // Looked up after the stage, as the tab may have lost its page or got another during the wait.
    const link = this.link(sessionID, tabId);
    if (!link) return null;
    // Refuses acts in a page that is lent to the person and touched by them. `holdTab` doesn't ask
    // this, so reading stays possible.
    tab.calls.throwIfLentAndUsed();
    // `tab.calls` decides whether the act may run and when it must end, and `link.acts` puts it in
    // line behind earlier ones. The tab is marked as steered inside the call, so a refused act
    // leaves no mark.
    return tab.calls.run((stop) => {
      this.#engaged.add(tab);
      tab.steer();
      this.#deps.tabs.changed(tab);
      return link.acts.run(work, stop);
    }, signal);
  }

  link(sessionID: string, tabId: string): OwnedPageLink | null {
    const { tab } = this.#find(sessionID, tabId);
    if (!tab?.page) return null;
    const known = this.#links.get(tab.page);
    if (known) return known;
    // A pending handoff lends the tab to the person, and its end takes the tab back. The tab's
    // signs change with it.
    const onHandoff = ({ pending }: HandoffDesk) => {
      tab.calls.lend(pending !== null);
      this.#deps.tabs.changed(tab);
    };
    const link = openPageLink({ page: tab.page, hand: tab.hand, onHandoff, logger: this.#deps.logger });
    this.#links.set(tab.page, link);
    // `openForAgent` engages a tab before there is a link to tell. This makes up for it, and must
    // follow the `set` above, because `#engage` looks the link up there.
    if (this.#engaged.has(tab)) this.#engage(tab);
    return link;
  }

  agentAtWork(sessionID: string, tabId: string): () => void {
    const { tab } = this.#find(sessionID, tabId);
    if (!tab) return () => {};
    this.#places.set(sessionID, tab);
    this.#deps.tabs.used(tab);
    this.#engage(tab);
    // Compared again at the end: 3 now and 4 then means that the page has navigated during the
    // call, which `think` is told.
    const navigations = this.#linkTo(tab)?.navigations ?? 0;
    const end = this.#presence.begin(tab);
    let isOver = false;
    return () => {
      end();
      const link = this.#linkTo(tab);
      // `end` ignores a second call by itself; this check does the same for `think`.
      if (!isOver) link?.life.think(link.navigations !== navigations);
      isOver = true;
    };
  }

  isLoading(sessionID: string, tabId: string): boolean {
    return this.#find(sessionID, tabId).tab?.page?.state.loading ?? false;
  }

  #engage(tab: Tab): void {
    this.#engaged.add(tab);
    const link = this.#linkTo(tab);
    link?.life.show(this.#deps.tabs.isOnScreen(tab));
    link?.life.engage(link.navigations);
  }

  #linkTo({ page }: Tab): OwnedPageLink | undefined {
    return page ? this.#links.get(page) : undefined;
  }

  /**
   * Gives both or neither, so a tab is never returned without its chat.
   */
  #find(sessionID: string, tabId: string): { readonly chat?: ChatTabs; readonly tab?: Tab } {
    const chat = this.#deps.tabs.find(sessionID);
    const tab = chat?.find(tabId);
    return chat && tab ? { chat, tab } : {};
  }

  async #onStage(chat: ChatTabs, tab: Tab, signal: AbortSignal | undefined): Promise<void> {
    const { stage, tabs } = this.#deps;
    // The stage asks these again whenever something changes during its wait, so they read the
    // present state and keep no answer.
    const handle = {
      onScreen: () => tabs.isOnScreen(tab),
      gone: () => !chat.tabs.includes(tab),
      reveal() {
        tabs.bringForward(chat, tab);
        tabs.showPanel(chat.sessionID);
      },
      waiting: (on: boolean) => {
        // With two calls waiting in one tab the count is 2; when the first is done it falls to 1
        // and the sign stays.
        const left = (this.#waiting.get(tab) ?? 0) + (on ? 1 : -1);
        if (left > 0) this.#waiting.set(tab, left);
        else this.#waiting.delete(tab);
        tabs.changed(tab);
      },
    };
    await stage.onStage(chat.sessionID, handle, signal);
  }
}

/** A step in the history begins a moment after it was asked for; one back from a refused address never does. */
async function stepBegins({ page }: Tab, stop: AbortSignal): Promise<void> {
  const begun = new AbortController();
  const end = page?.onEvent(({ kind }) => {
    if (kind === 'leaving' || kind === 'arrived') begun.abort();
  });
  // Ends with whatever comes first: the step, the stop or 1500 ms. After that the listener is
  // removed.
  await pause(STEP_BEGINS_MS, AbortSignal.any([stop, begun.signal]));
  end?.();
}

async function settled(chat: ChatTabs, tab: Tab, stop: AbortSignal): Promise<MovedTab> {
  // The page is read anew at each look, since the tab may change it while loading. A tab without a
  // page counts as not loading.
  const isSettled = await comesToRest(() => tab.page?.state.loading ?? false, NAVIGATION_WAIT_MS, stop);
  return { tab: summaryOf(chat, tab), settled: isSettled };
}

/**
 * A snapshot: later changes of the tab don't reach it, so `settled` takes it after the wait.
 */
function summaryOf(chat: ChatTabs, tab: Tab): TabSummary {
  const { id, url, siteAddress, title, openedBy, hand, failure, page } = tab;
  return {
    id,
    url,
    siteAddress,
    title,
    openedBy,
    steered: hand.steered,
    personSite: hand.personSite,
    active: tab === chat.agentTab,
    loaded: page !== null,
    failure,
  };
}

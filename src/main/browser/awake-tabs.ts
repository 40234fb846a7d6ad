import type { WebView } from '../../platform/web/web-pages.ts';
import type { Bounds } from '../../shared/browser-thread.ts';
import type { Tab } from './tab.ts';

const MAX_LIVE_PAGES = 12;
/** Of pages that the agent reads before the panel was ever shown. */
const UNSEEN_SIZE = { width: 1280, height: 800 };

/** The chat that the panel shows, and where. */
export interface PanelPlace {
  readonly sessionID: string;
  readonly bounds: Bounds;
}

interface AwakeTabsDeps {
  /** The tab in front of a chat. */
  frontOf(sessionID: string): Tab | null;
  isOpen(tab: Tab): boolean;
  /** Those in which the agent has worked in the present turn of their chat. */
  engaged(): readonly Tab[];
  /** It is there now. */
  isAtWork(tab: Tab): boolean;
  /** What it has put into the page would be lost, or the button that waits there for the person. */
  holdsWork(tab: Tab): boolean;
  /** False while the person is being signed out of the sites. */
  mayWake(): boolean;
  onAsleep(tab: Tab): void;
}

/**
 * Which tabs have their pages, and which of them the panel shows. Those that nobody has looked at for longest lose them
 * when there are too many.
 */
export class AwakeTabs {
  readonly #deps: AwakeTabsDeps;
  /** The one used last comes last. */
  readonly #used = new Set<Tab>();
  #panel: PanelPlace | null = null;
  #lastSize: WebView = UNSEEN_SIZE;
  #lastShown: Tab | null = null;

  constructor(deps: AwakeTabsDeps) {
    this.#deps = deps;
  }

  get tabs(): readonly Tab[] {
    return [...this.#used].filter(({ page }) => page !== null);
  }

  /** Also those that sleep. */
  get latestFirst(): readonly Tab[] {
    return [...this.#used].reverse();
  }

  get shown(): Tab | null {
    return this.#panel && this.#deps.frontOf(this.#panel.sessionID);
  }

  get panel(): PanelPlace | null {
    return this.#panel;
  }

  shows(sessionID: string): boolean {
    return this.#panel?.sessionID === sessionID;
  }

  touch(tab: Tab): void {
    this.#used.delete(tab);
    this.#used.add(tab);
  }

  forget(tab: Tab): void {
    this.#used.delete(tab);
  }

  place(panel: PanelPlace | null): void {
    this.#panel = panel;
    this.#lastSize = panel?.bounds ?? this.#lastSize;
  }

  /** Brings what is awake, what is seen and what the panel shows into agreement. */
  arrange(): void {
    const { isOpen, engaged, mayWake, onAsleep } = this.#deps;
    const { shown } = this;
    if (shown !== this.#lastShown) {
      // The page just left was used until now, but before the one just reached.
      for (const tab of [this.#lastShown, shown]) if (tab && isOpen(tab)) this.touch(tab);
      this.#lastShown = shown;
    }
    if (shown && !shown.page && shown.failure === null && shown.url !== '' && mayWake()) shown.wake();
    const agents = engaged();
    for (const tab of this.#sleepBeyondLimit(shown, agents)) onAsleep(tab);
    for (const tab of this.tabs) {
      // It must not believe for a moment that nobody needs it.
      tab.keepAwake(agents.includes(tab) ? this.#lastSize : null);
      tab.show(tab === shown && tab.failure === null ? (this.#panel?.bounds ?? null) : null);
    }
  }

  /** Where somebody has filled in something, it would be lost: such a page goes only when there is no other. */
  #sleepBeyondLimit(shown: Tab | null, agents: readonly Tab[]): readonly Tab[] {
    const { isAtWork, holdsWork } = this.#deps;
    const { tabs } = this;
    const lossOf = (tab: Tab) => (tab.typedIn || holdsWork(tab) ? 2 : agents.includes(tab) ? 1 : 0);
    const asleep = tabs
      .filter((tab) => tab !== shown && !isAtWork(tab))
      .sort((one, other) => lossOf(one) - lossOf(other))
      .slice(0, Math.max(tabs.length - MAX_LIVE_PAGES, 0));
    for (const tab of asleep) tab.sleep();
    return asleep;
  }
}

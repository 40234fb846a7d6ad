import { TabLimitReached } from './browser-refusals.ts';
import type { Tab } from './tab.ts';
import { MAX_TABS_PER_THREAD, type StoredThread } from './tabs-file.ts';

const MAX_CLOSED_TABS = 10;

interface ClosedTab extends Pick<Tab, 'url' | 'openedBy'> {
  readonly steered: boolean;
  readonly place: number;
  readonly presetSite?: string | undefined;
}

/** The tabs that a chat can have back, the last one first; forgotten with the program. */
class ClosedTabs {
  readonly #tabs: ClosedTab[] = [];

  remember(tab: ClosedTab): void {
    this.#tabs.push(tab);
    if (this.#tabs.length > MAX_CLOSED_TABS) this.#tabs.shift();
  }

  take(): ClosedTab | undefined {
    return this.#tabs.pop();
  }
}

/** The tabs of one chat in their order, one of them in front. */
export class ChatTabs {
  readonly sessionID: string;
  readonly closed = new ClosedTabs();
  readonly #tabs: Tab[] = [];
  #active: Tab | null = null;
  #working: Tab | null = null;

  constructor(sessionID: string) {
    this.sessionID = sessionID;
  }

  get tabs(): readonly Tab[] {
    return this.#tabs;
  }

  get active(): Tab | null {
    return this.#active;
  }

  /** Where the agent works: behind the person's back while they look at another one. */
  get agentTab(): Tab | null {
    return this.#working ?? this.#active;
  }

  get isFull(): boolean {
    return this.#tabs.length >= MAX_TABS_PER_THREAD;
  }

  get stored(): StoredThread {
    const from = Math.max(this.#active ? this.#tabs.indexOf(this.#active) : 0, 0);
    const isKept = (tab: Tab) => tab.stored !== null;
    const active = this.#tabs.slice(from).find(isKept) ?? this.#tabs.slice(0, from).findLast(isKept);
    return { active: active?.id ?? null, tabs: this.#tabs.flatMap(({ stored }) => stored ?? []) };
  }

  find(tabId: string): Tab | undefined {
    return this.#tabs.find(({ id }) => id === tabId);
  }

  checkRoom(tabs = 1): void {
    if (this.#tabs.length + tabs > MAX_TABS_PER_THREAD) throw new TabLimitReached();
  }

  add(tab: Tab, place = this.#tabs.length): void {
    this.checkRoom();
    this.#tabs.splice(place, 0, tab);
  }

  /** What the person looks at, the agent is taken to mean, too. */
  activate(tab: Tab): void {
    this.#active = tab;
    this.#working = null;
  }

  workBehind(tab: Tab): void {
    this.#working = tab === this.#active ? null : tab;
  }

  /** The one that takes its place comes to the front, or the one before it. */
  remove(tab: Tab): void {
    const place = this.#tabs.indexOf(tab);
    if (place < 0) return;
    this.#tabs.splice(place, 1);
    if (this.#working === tab) this.#working = null;
    if (this.#active === tab) this.#active = this.#tabs[place] ?? this.#tabs[place - 1] ?? null;
  }
}

import type { Tab } from './tab.ts';

const MAX_LIVE_PAGES = 12;

/** Which tabs were used last. Those that nobody has looked at for longest lose their pages when there are too many. */
export class TabsInUse {
  /** The one used last comes last. */
  readonly #tabs = new Set<Tab>();

  touch(tab: Tab): void {
    this.#tabs.delete(tab);
    this.#tabs.add(tab);
  }

  forget(tab: Tab): void {
    this.#tabs.delete(tab);
  }

  get latestFirst(): readonly Tab[] {
    return [...this.#tabs].reverse();
  }

  get awake(): readonly Tab[] {
    return [...this.#tabs].filter(({ page }) => page !== null);
  }

  /** Where the person has typed something, it would be lost: such a page goes only when there is no other. */
  sleepBeyondLimit(kept: readonly (Tab | null)[]): readonly Tab[] {
    const { awake } = this;
    const free = awake.filter((tab) => !kept.includes(tab));
    const order = [...free.filter(({ typedIn }) => !typedIn), ...free.filter(({ typedIn }) => typedIn)];
    const asleep = order.slice(0, Math.max(awake.length - MAX_LIVE_PAGES, 0));
    for (const tab of asleep) tab.sleep();
    return asleep;
  }
}

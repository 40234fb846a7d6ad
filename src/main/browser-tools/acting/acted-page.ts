import type { NavigationTarget, TabSummary } from '../../browser/agent/agent-tabs.ts';
import type { TabHands } from '../../browser/agent/page-acts.ts';
import { pageRests, type WatchedPage } from '../reading/overview.ts';
import { unlessUnanswered } from '../reading/page-silence.ts';

/** A page in which the agent acts during one call. */
export interface ActedPage extends WatchedPage {
  readonly hands: TabHands;
  /** What has come of the call so far, line by line: it is told, too, when something ends the call early. */
  readonly done: string[];
  /** False: its history has no such step. */
  move(target: NavigationTarget): Promise<boolean>;
  tabs(): Promise<readonly TabSummary[]>;
  isLoading(tabId: string): boolean;
  /** Whether the person lets the agent act where this tab is now, or another one. */
  isAllowed(tab?: TabSummary): Promise<boolean>;
}

/** The person hasn't allowed the site to which the tab has gone. */
export class SiteLeft extends Error {
  constructor() {
    super('The tab went to a site the person has not allowed');
    this.name = 'SiteLeft';
  }
}

/** Before each step that follows another. */
export async function stayOnAllowedSites(page: ActedPage): Promise<void> {
  if (!(await page.isAllowed())) throw new SiteLeft();
}

/** Waits for the document that has begun to load, and takes it in hand. */
export async function arriveOnPage(page: ActedPage, mostMs?: number): Promise<void> {
  await pageRests(page, mostMs);
  await page.hands.arm();
}

/** Remembers what the page shows: the answer names what has changed since. Without it every change counts as another page. */
export async function noteBaseline({ link, numbersFrom, learned }: ActedPage): Promise<void> {
  const baseline = await unlessUnanswered(link.bridge('baseline', {}), () => null);
  if (numbersFrom === null && baseline) learned.key = baseline.doc;
}

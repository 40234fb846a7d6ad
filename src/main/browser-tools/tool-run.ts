import type { JsonObject } from '../../contract/json-object.ts';
import type { BrowserOutcome } from '../../shared/browser-outcome.ts';
import type { AgentTabs, TabSummary } from '../browser/agent/agent-tabs.ts';
import type { BrowserReads } from '../browser/browser-reads.ts';
import type { Learned, PagePlace } from './reading/overview.ts';
import { shownAddress, shownTitle } from './shown-address.ts';
import type { KnownTabs, TabNews } from './told-tabs.ts';

/** One call of a browser tool, with what it may use. */
export interface ToolRun {
  readonly sessionID: string;
  readonly tool: string;
  readonly args: JsonObject;
  /** The origins that the person has agreed to for this call. */
  readonly consented: readonly string[];
  readonly signal: AbortSignal;
  readonly tabs: AgentTabs;
  readonly reads: BrowserReads;
  /** By the model that makes the call. */
  readonly known: KnownTabs;
  readonly isSiteAllowed: (site: string) => boolean;
  /** The person sees the agent at work there until the call is over. */
  workIn(tabId: string): void;
  /** The last line of an answer: how long the browser has taken. */
  timeLine(): string;
}

/** What is told of a call: to the model by the output, to the person by the outcome. */
export interface Told {
  readonly outcome: BrowserOutcome;
  readonly output: string;
}

export const done = (output: string): Told => ({ outcome: 'done', output });

export interface ToolAnswer extends Told {
  /** The one it is about. */
  readonly tab?: { readonly id: string; readonly url: string };
  /** What the model knows of the tabs by it; without this, that `tab` is the active one. */
  readonly tabNews?: TabNews;
  readonly attachments?: readonly ToolAttachment[];
  /** The person has to agree first. */
  readonly consent?: SiteRequest;
}

/** What the person is asked before the agent comes to a site. */
export interface SiteRequest {
  readonly host: string;
  readonly origin: string;
  /** Where the site can be allowed once and for all, else null. */
  readonly site: string | null;
  readonly url: string;
  readonly frame: false;
  /** The agent wants to go there; else it is there already. */
  readonly navigation: boolean;
  /** The agent wants to type there, in a chat that has read pages. */
  readonly input?: true;
  readonly allowed: boolean;
  /** Whether the call is to be repeated then; else it has done its work. */
  readonly retry: boolean;
  /** The call that makes sense then. */
  readonly follow?: { readonly tool: string; readonly args: JsonObject };
}

interface ToolAttachment {
  readonly type: 'file';
  readonly mime: string;
  /** A data address. */
  readonly url: string;
  readonly filename: string;
}

/** As it is by now. */
export const tabNow = async ({ tabs, sessionID, signal }: ToolRun, tab: TabSummary) =>
  (await tabs.list(sessionID, signal)).find(({ id }) => id === tab.id) ?? tab;

/** Where it is by now, as the model reads it. */
export async function placeNow(run: ToolRun, tab: TabSummary): Promise<PagePlace> {
  const now = await tabNow(run, tab);
  return { title: shownTitle(now) || '…', address: shownAddress(now.url), failure: now.failure };
}

export const about = ({ id, url }: TabSummary, told: Told): ToolAnswer => ({
  ...told,
  tab: { id, url: shownAddress(url) },
});

export const timed = (run: ToolRun, { outcome, output }: Told): Told => ({ outcome, output: output + run.timeLine() });

/** For an answer that is about the tab. */
export const tabNews = ({ id }: TabSummary, { key, activeTab = id }: Learned): Pick<ToolAnswer, 'tabNews'> => ({
  tabNews: { active: activeTab, ...(key !== undefined && { page: { tabId: id, key } }) },
});

/*
 * Finds the tool by name, lists the session's open tabs and hands both to it. Tools for a single
 * page are wrapped by `onTab`, which picks the tab and lets the tool run only after the checks for
 * consent, the record of the reading and the tab's readability. Listing tabs and navigating bypass
 * that wrapper, so the list does its own withholding for each tab.
 */
import { BROWSER_NAVIGATE, BROWSER_SCREENSHOT, BROWSER_TABS } from '../../contract/tool-names.ts';
import type { TabSummary } from '../browser/agent/agent-tabs.ts';
import { CallStopped } from '../browser/agent/stop-errors.ts';
import { BrowserUnavailable } from '../browser/browser-refusals.ts';
import { actInTab, requestToAct } from './acting/act-in-tab.ts';
import { ACTING_TOOLS } from './acting/read-act.ts';
import { navigate } from './navigate.ts';
import { pageContent } from './page-content.ts';
import { readTab } from './read-tab.ts';
import { PAGE_READINGS } from './reading/page-readings.ts';
import { screenshot } from './screenshot.ts';
import { shownAddress, shownTitle } from './shown-address.ts';
import { askFirst, requestForTab } from './site-request.ts';
import { chosenTab, READ_NOT_RECORDED, TURN_STOPPED, tabToActIn, UNAVAILABLE, unreadable } from './tab-problems.ts';
import { about, done, type SiteRequest, type ToolAnswer, type ToolRun, timed } from './tool-run.ts';

const WITHHELD_TITLE = "[needs the person's consent to this site]";

type Tool = (run: ToolRun, open: readonly TabSummary[]) => Promise<ToolAnswer>;

/**
 * Reading tools are registered from the keys of `PAGE_READINGS`, so one added there is known here
 * at once. Acting tools differ in how the tab is chosen and what consent is asked for.
 */
const TOOLS: ReadonlyMap<string, Tool> = new Map([
  [BROWSER_TABS, listTabs],
  [BROWSER_NAVIGATE, navigate],
  [BROWSER_SCREENSHOT, onTab(screenshot)],
  ...ACTING_TOOLS.map((name) => [name, onTab(actInTab, requestToAct, tabToActIn)] as const),
  ...Object.keys(PAGE_READINGS).map((name) => [name, onTab(readTab)] as const),
]);

export const isBrowserTool = (name: string) => TOOLS.has(name);

export async function runBrowserTool(run: ToolRun): Promise<ToolAnswer> {
  const tool = TOOLS.get(run.tool);
  // An unknown name is an error of the caller, who can ask `isBrowserTool` first; it isn't turned
  // into an answer.
  if (!tool) throw new Error(`There is no browser tool ${run.tool}`);
  try {
    return await tool(run, await run.tabs.list(run.sessionID, run.signal));
  } catch (error) {
    // These two become ordinary answers, whether they come from listing the tabs or from the tool;
    // other errors are passed on.
    if (error instanceof BrowserUnavailable) return UNAVAILABLE;
    if (error instanceof CallStopped) return TURN_STOPPED;
    throw error;
  }
}

/** For tools that look at one page: nothing is told of a site before the person has agreed to it. */
function onTab(
  look: (run: ToolRun, tab: TabSummary) => Promise<ToolAnswer>,
  request: (run: ToolRun, tab: TabSummary, open: readonly TabSummary[]) => SiteRequest | null = (run, tab) =>
    requestForTab(run, tab),
  choose = ({ args }: ToolRun, open: readonly TabSummary[]) => chosenTab(open, args.tabId),
): Tool {
  return async (run, open) => {
    const tab = choose(run, open);
    // The choice yields either a tab or a finished answer, and only the latter has an `outcome`.
    if ('outcome' in tab) return tab;
    const consent = request(run, tab, open);
    if (consent) return askFirst(consent);
    // The reading is recorded before anything of the page is told; if that fails, the tool doesn't
    // run.
    if (!run.reads.markRead(run.sessionID)) return READ_NOT_RECORDED;
    const problem = unreadable(tab);
    if (problem !== null) return about(tab, problem);
    // Reached only when every check has passed, so a refused call doesn't change which tab the run
    // works in.
    run.workIn(tab.id);
    return look(run, tab);
  };
}

async function listTabs(run: ToolRun, open: readonly TabSummary[]): Promise<ToolAnswer> {
  const { sessionID, reads, tabs } = run;
  // An empty list tells nothing of any page, so it needs no record.
  if (open.length > 0 && !reads.markRead(sessionID)) return READ_NOT_RECORDED;
  const entries = open.map((tab) => {
    const { id, active, url, loaded } = tab;
    // A tab whose site still needs consent stays in the list, but shows just its host and a fixed
    // title.
    const withheld = requestForTab(run, tab);
    const status = tabs.isLoading(sessionID, id) ? 'loading' : 'complete';
    return {
      id,
      active,
      url: withheld ? withheld.host : shownAddress(url),
      title: withheld ? WITHHELD_TITLE : shownTitle(tab),
      status: loaded ? status : 'unloaded',
    };
  });
  const front = entries.find(({ active }) => active);
  const answer = timed(run, done(pageContent(JSON.stringify(entries))));
  // With no active tab, `tabNews` is left out altogether.
  return { ...answer, ...(front && { tabNews: { active: front.id } }) };
}

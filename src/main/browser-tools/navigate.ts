/*
 * Takes a tab to an address, back, forward or through a reload, or opens a new tab for an address,
 * and words the result for the model. The request is first parsed into a target, then a tab is
 * chosen, then consent for the site is sought, and the read is recorded before anything loads.
 * Both ways of loading end in the same step, which checks the address that was really reached.
 * Refusals come back as answers; errors that aren't recognised in opening a tab are thrown on.
 */
import { BROWSER_LOOK } from '../../contract/tool-names.ts';
import type { MovedTab, NavigationTarget, TabSummary } from '../browser/agent/agent-tabs.ts';
import { PageDialogOpen, PersonTookOver, TabClosed } from '../browser/agent/stop-errors.ts';
import { TabLimitReached } from '../browser/browser-refusals.ts';
import { addressFromInput } from '../browser/typed-address.ts';
import { pageContent } from './page-content.ts';
import { shownAddress, shownTitle } from './shown-address.ts';
import { askFirst, requestForTab, siteRequest } from './site-request.ts';
import {
  chosenTab,
  DIALOG_WAITS,
  interruption,
  READ_NOT_RECORDED,
  tabToActIn,
  unknownTab,
  unreadable,
} from './tab-problems.ts';
import { about, type Told, type ToolAnswer, type ToolRun, tabNews, timed } from './tool-run.ts';

type Move = Extract<NavigationTarget, { move: string }>['move'];

const BAD_ADDRESS: Told = {
  outcome: 'bad-address',
  output: 'url must be a web address, such as https://example.com/page, or one of "back", "forward" or "reload".',
};
const NEW_TAB_CLOSED: Told = {
  outcome: 'tab-closed',
  output: '✗ новая вкладка закрылась, пока грузилась — ответа нет; вкладки чата — tabs',
};
const NEW_TAB_TAKEN_OVER: Told = {
  outcome: 'taken-over',
  output:
    'The person took over the new tab while it was loading, so this call was stopped. The tab is theirs now: do not repeat the call or act in it on your own. Tell the person what you were doing and wait for them to say how to go on.',
};

const NOWHERE: Readonly<Record<Move, string>> = {
  back: 'to go back from',
  forward: 'to go forward from',
  reload: 'to reload',
};

/** Opens an address, or goes through the history of a tab. */
export async function navigate(run: ToolRun, open: readonly TabSummary[]): Promise<ToolAnswer> {
  const { url, tabId, newTab } = run.args;
  const target = targetOf(url);
  if (!target) return BAD_ADDRESS;
  const address = 'url' in target ? target.url : null;
  // An address opens a tab when newTab is true, or when the chat has none open and no tabId was
  // given. With no tabs, "back" therefore still goes to the choice of a tab, as does an address
  // with a tabId.
  const opensTab = address !== null && (newTab === true || (open.length === 0 && typeof tabId !== 'string'));
  const tab = opensTab ? null : tabToMove(run, open, address);
  // Only a refusal has an outcome; a tab summary has none.
  if (tab && 'outcome' in tab) return tab;
  // Asked before loading, so a site without consent gets no request from here. A move has no
  // address to ask about yet and is checked on arrival.
  const consent = address !== null && siteRequest(run, address, { navigation: true });
  if (consent) return askFirst(consent);
  if (tab?.url === '' && 'move' in target) {
    const output = `The tab ${tab.id} is empty: it has no page ${NOWHERE[target.move]}.`;
    return about(tab, { outcome: 'no-page', output });
  }
  // Must come before the page loads: when the read can't be recorded, no page is opened or moved.
  if (!run.reads.markRead(run.sessionID)) return READ_NOT_RECORDED;
  return tab ? moveTab(run, tab, target) : openTab(run, open, address);
}

/** A page of the person's would go, with what they have written in it, where the model means another tab. */
function tabToMove(run: ToolRun, open: readonly TabSummary[], address: string | null): TabSummary | Told {
  const tab = chosenTab(open, run.args.tabId);
  // An empty tab has no page to lose, so an address may go straight into it. With another page, a
  // known active tab sends the choice through the stricter tabToActIn.
  const isNew = address !== null && 'url' in tab && tab.url === '';
  return isNew || run.known.active === null ? tab : tabToActIn(run, open);
}

async function moveTab(run: ToolRun, tab: TabSummary, target: NavigationTarget): Promise<ToolAnswer> {
  const { id } = tab;
  // Marked before the wait, so that the tab counts as worked in while it loads.
  run.workIn(id);
  try {
    const moved = await run.tabs.navigateForAgent(run.sessionID, id, target, run.signal);
    if (moved === null) return unknownTab(id);
    // An object is a finished move; the strings left after it are reasons why the page stayed
    // where it was.
    if (typeof moved === 'object') return arrived(run, moved);
    return about(tab, moved === 'resends-form' ? resendsForm(id) : noHistory(id, target));
  } catch (error) {
    return interruption(run, tab, error);
  }
}

const resendsForm = (id: string): Told => ({
  outcome: 'would-send-again',
  output: `The page in ${id} is the answer to a form that was sent: reloading it would send the form again, and only the person sends forms. It was not reloaded. Read the page as it is, or tell the person.`,
});

function noHistory(id: string, target: NavigationTarget): Told {
  const way = 'move' in target && target.move === 'forward' ? 'forward' : 'back';
  return { outcome: `nowhere-${way}`, output: `There is no page to go ${way} to in ${id}.` };
}

async function openTab(run: ToolRun, open: readonly TabSummary[], address: string | null): Promise<ToolAnswer> {
  try {
    return arrived(run, await run.tabs.openForAgent(run.sessionID, address, run.signal));
  } catch (error) {
    if (error instanceof PersonTookOver) return NEW_TAB_TAKEN_OVER;
    if (error instanceof TabClosed) return NEW_TAB_CLOSED;
    if (error instanceof PageDialogOpen) return timed(run, DIALOG_WAITS);
    if (!(error instanceof TabLimitReached)) throw error;
    // The count must match the limit that was hit: with five tabs open, two of them by the
    // assistant, an agent-only limit tells of 2.
    const counted = error.agentOnly ? open.filter(({ openedBy }) => openedBy === 'assistant') : open;
    return {
      outcome: 'too-many-tabs',
      output: `This chat already has ${counted.length} tabs ${error.agentOnly ? 'you opened' : 'open'}. Open the page in the current tab instead, or ask the person to close the tabs no longer needed.`,
    };
  }
}

/** Another site may have answered than the one that was asked: then nothing of it is told yet. */
function arrived(run: ToolRun, { tab, settled }: MovedTab): ToolAnswer {
  // A new tab has no id until it is open, so its work can be marked only here. For a moved tab
  // this repeats the earlier mark.
  run.workIn(tab.id);
  const status = settled ? {} : { status: 'loading' };
  const problem = unreadable(tab);
  // Looks at the address reached, not the one asked for. If consent is needed, the call to make
  // afterwards is a look at this tab, not a second navigation.
  const consent = problem === null && requestForTab(run, tab, { tool: BROWSER_LOOK, args: { tabId: tab.id } });
  if (consent) {
    // The navigation itself is done, so that outcome replaces the one of the question, and the
    // output holds the tab's id and loading status but no address or title.
    return { ...askFirst(consent), outcome: 'done', output: JSON.stringify({ tabId: tab.id, ...status }) };
  }
  const line = { tabId: tab.id, url: shownAddress(tab.url), title: shownTitle(tab), ...status };
  // The title is the site's own text and so goes between the page marks; the explanation of a
  // problem stands outside them.
  const output = [pageContent(JSON.stringify(line)), ...(problem ? [problem.output] : [])].join('\n');
  return { ...about(tab, timed(run, { outcome: problem?.outcome ?? 'done', output })), ...tabNews(tab, { key: null }) };
}

function targetOf(asked: unknown): NavigationTarget | null {
  if (typeof asked !== 'string') return null;
  // " Back " counts as back, while anything else is read as an address from the text as it was
  // given.
  const move = asked.trim().toLowerCase();
  if (move === 'back' || move === 'forward' || move === 'reload') return { move };
  const url = addressFromInput(asked);
  return url === null ? null : { url };
}

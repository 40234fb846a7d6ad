/*
 * Carries out one acting call in a tab and turns what comes of it, success or error, into a single
 * answer. Arguments are read and the addresses they name are cleared with the person before the
 * tab is touched; then the act runs inside `tabs.actOn` on a page object built for this call. That
 * page shares `done` and `learned` with the answer builders, so lines gathered before a failure
 * can still be told. Consent is checked again when the act's turn comes and once it has ended,
 * since a press can lead to another site.
 */
import { BROWSER_LOOK } from '../../../contract/tool-names.ts';
import type { BrowserOutcome } from '../../../shared/browser-outcome.ts';
import { ELEMENT_NUMBER } from '../../../shared/cursor-step.ts';
import { cutText } from '../../../shared/cut-text.ts';
import { agentSiteTargetOf, siteOfAddress } from '../../../shared/site-address.ts';
import type { NavigationTarget, TabSummary } from '../../browser/agent/agent-tabs.ts';
import type { TabHands } from '../../browser/agent/page-acts.ts';
import { CallStopped, PageDialogOpen, TabClosed } from '../../browser/agent/stop-errors.ts';
import { pageContent } from '../page-content.ts';
import { toldText } from '../read-tab.ts';
import type { Learned } from '../reading/overview.ts';
import { askFirst, siteRequest } from '../site-request.ts';
import { interruption, NO_ANSWER, unknownTab, unreadable } from '../tab-problems.ts';
import {
  about,
  placeNow,
  type SiteRequest,
  type Told,
  type ToolAnswer,
  type ToolRun,
  tabNews,
  tabNow,
  timed,
} from '../tool-run.ts';
import { type ActedPage, SiteLeft, stayOnAllowedSites } from './acted-page.ts';
import { isTyping } from './flow-steps.ts';
import { PageSilent } from './perform-steps.ts';
import { readAct, TYPING_TOOLS } from './read-act.ts';

const STOPPED: Told = {
  outcome: 'turn-stopped',
  output: '✗ ход остановлен человеком («Стоп») — действие не выполнено; продолжай только по новой просьбе',
};
const AWAY = '✓ действие выполнено, но вкладка ушла на другой сайт — нужно согласие человека';
const SITE_LEFT = '✗ вкладка ушла на сайт без согласия человека — дальше не действую; после согласия — look';
const MAX_QUESTION = 300;

/** Presses, types and fills in where the tab is, on the sites that the person allows. */
export async function actInTab(run: ToolRun, tab: TabSummary): Promise<ToolAnswer> {
  const { sessionID, tabs } = run;
  const { id } = tab;
  const act = readAct(run.tool, run.args);
  if (typeof act === 'string') return about(tab, timed(run, { outcome: 'misworded-call', output: act }));
  const open = await tabs.list(sessionID, run.signal);
  // The first address that needs consent ends the call here, before the handoff news is taken, so
  // there is nothing to give back.
  for (const address of act.addresses) {
    const consent = siteRequest(run, address, { navigation: true, input: carriesAway(run, open, address) });
    if (consent) return askFirst(consent);
  }
  const link = tabs.link(sessionID, id);
  if (!link) return unknownTab(id);

  // Taking the news removes it from the link, so the error paths below must either tell it or give
  // it back. It goes in as the first line of `done`, and the `shift` further down relies on that.
  const news = link.handoff.take();
  const done = news ? [news] : [];
  // Moves within this origin ask nothing; another origin has to pass `siteRequest`.
  const begunAt = agentSiteTargetOf(tab.siteAddress)?.origin;
  // Nothing has come from a site that could not be reached.
  const requestAt = ({ siteAddress, failure }: TabSummary) =>
    failure !== null || agentSiteTargetOf(siteAddress)?.origin === begunAt
      ? null
      : siteRequest(run, siteAddress, {
          input: carriesAway(run, open, siteAddress),
          follow: { tool: BROWSER_LOOK, args: { tabId: id } },
        });
  const learned: Learned = {};
  const pageIn = (hands: TabHands, signal: AbortSignal): ActedPage => ({
    ...{ link, hands, signal, done, learned, numbersFrom: run.known.pages.get(id) ?? null },
    place: () => placeNow(run, tab),
    async move(target: NavigationTarget) {
      const moved = await tabs.navigateForAgent(sessionID, id, target, signal);
      // Null ends the whole act as a closed tab, whereas a result that isn't an object only gives
      // false.
      if (moved === null) throw new TabClosed();
      return typeof moved === 'object';
    },
    tabs: () => tabs.list(sessionID, signal),
    isLoading: (tabId) => tabs.isLoading(sessionID, tabId),
    // With no tab given, the present state is read anew, because `tab` still holds the address
    // from before the act.
    isAllowed: async (other) => requestAt(other ?? (await tabNow(run, tab))) === null,
  });
  const told = (outcome: BrowserOutcome, ...more: readonly string[]) => {
    // Only the gathered lines are wrapped as page content; `more` holds the tool's own words and
    // stays outside.
    const whole = done.length > 0 ? [pageContent(toldText(done.join('\n'), tab.url)), ...more] : more;
    return timed(run, { outcome, output: whole.join('\n') });
  };
  const tell = (at: TabSummary, outcome: BrowserOutcome, ...more: readonly string[]) => {
    // This must come before `tabNews` reads `learned`: the page's key is kept only if some line
    // names an element number.
    if (learned.key && !namesElement(done)) delete learned.key;
    return { ...about(at, told(outcome, ...more)), ...tabNews(at, learned) };
  };

  try {
    const outcome = await tabs.actOn(
      sessionID,
      id,
      async (hands, signal) => {
        const page = pageIn(hands, signal);
        // It may have waited for its turn.
        await stayOnAllowedSites(page);
        const came = await act.perform(page);
        // An act that went through still counts as left to the person if a write was stopped on
        // the way.
        return hasActed(came) && hands.stoppedWrite ? 'left-to-person' : came;
      },
      run.signal,
    );
    if (!outcome) return unknownTab(id);
    const now = await tabNow(run, tab);
    const consent = requestAt(now);
    // `told` is spread last, so its outcome and text win over those of the request.
    if (consent) return { ...askFirst(consent), ...told(outcome, AWAY) };
    const isDone = hasActed(outcome) || outcome === 'went-back';
    // It may have led to a page that didn't load.
    return tell(now, (isDone && unreadable(now)?.outcome) || outcome);
  } catch (error) {
    // Checked first, because an aborted call may surface as any kind of error.
    if (run.signal.aborted) {
      link.handoff.giveBack(news);
      throw error;
    }
    if (error instanceof SiteLeft) {
      const now = await tabNow(run, tab);
      const consent = requestAt(now);
      // The tab may have come back to an allowed place by now, and then there is nothing to ask.
      return consent ? { ...askFirst(consent), ...told('site-left', SITE_LEFT) } : tell(now, 'site-left', SITE_LEFT);
    }
    if (error instanceof PageDialogOpen && done.length > 0) {
      const { kind, message } = error.question;
      // The message is flattened to one line and joins `done`, so it is told as page content.
      done.push(
        `⚠ системное окно (${kind}): «${cutText(message.replace(/\s+/g, ' '), MAX_QUESTION)}» — ответ за человеком; после ответа — look`,
      );
      return tell(tab, 'page-asks');
    }
    if (error instanceof PageSilent) return tell(tab, 'page-silent', `✗ ${error.message}`);
    // The next answer tells of it, and this one doesn't.
    link.handoff.giveBack(news);
    // With news N and one step S, `done` goes from [N, S] to [S], so N isn't told twice.
    if (news) done.shift();
    if (error instanceof CallStopped) return about(tab, timed(run, STOPPED));
    return interruption(run, tab, error, told(NO_ANSWER.outcome, NO_ANSWER.output));
  }
}

/** Without one, an answer tells none of the page's numbers. */
const namesElement = (lines: readonly string[]) =>
  lines.some((line) => line.split(/[^\p{L}\d]+/u).some((word) => ELEMENT_NUMBER.test(word)));

const hasActed = (outcome: BrowserOutcome) => outcome === 'acted' || outcome === 'moved-on';

/** What the person is asked before the agent acts in a tab, be it their own. */
export function requestToAct(
  run: ToolRun,
  { siteAddress }: TabSummary,
  open: readonly TabSummary[],
): SiteRequest | null {
  return siteRequest(run, siteAddress, { input: carriesAway(run, open, siteAddress) });
}

/** What is typed can carry away what the chat has read, unless the person has chosen that site for it. */
function carriesAway({ tool, args, reads, sessionID }: ToolRun, open: readonly TabSummary[], address: string): boolean {
  if (!TYPING_TOOLS.has(tool) && !isTyping(args.steps)) return false;
  if (!reads.hasRead(sessionID)) return false;
  const site = siteOfAddress(address);
  // An address without a site can't be matched with the person's choices, so it counts as carrying
  // away if the agent could act there.
  if (site === null) return agentSiteTargetOf(address) !== null;
  const allowed = reads.snapshot().threads[sessionID] ?? [];
  // Either choice is enough: the site is listed for this chat, or an open tab has it as
  // `personSite`.
  return !allowed.includes(site) && !open.some(({ personSite }) => personSite === site);
}

import { BROWSER_FORM, BROWSER_READ, BROWSER_WATCH } from '../../contract/tool-names.ts';
import { cutText } from '../../shared/cut-text.ts';
import { withoutFragment } from '../../shared/web-address.ts';
import type { TabSummary } from '../browser/agent/agent-tabs.ts';
import { forgetFill } from './acting/fill-form.ts';
import { pageContent } from './page-content.ts';
import { withNumbers } from './reading/overview.ts';
import { NUMBERING, PAGE_READINGS } from './reading/page-readings.ts';
import { unlessUnanswered } from './reading/page-silence.ts';
import { UNTIL_PERSON } from './reading/watch-person.ts';
import { shownAddress } from './shown-address.ts';
import { unlessElsewhere } from './site-request.ts';
import { interruption, NO_ANSWER, unknownTab } from './tab-problems.ts';
import { pageText } from './text-window.ts';
import { about, placeNow, type ToolAnswer, type ToolRun, tabNews, timed } from './tool-run.ts';

const PDF = 'application/pdf';
/** More would leave the chat no room. */
const MAX_CHARS = 24_000;
const CUT = '\n… дальше не показано: слишком длинно';
/** As the page's scripts tell that only the end of the address is another. */
const FRAGMENT = /^адрес: …#(.*)$/gm;

/** Reads a page through the scripts in it. */
export async function readTab(run: ToolRun, tab: TabSummary): Promise<ToolAnswer> {
  const { tool, args, sessionID, tabs } = run;
  const { id } = tab;
  const link = tabs.link(sessionID, id);
  const read = PAGE_READINGS[tool];
  if (!link || !read) return unknownTab(id);
  // Its numbers are told anew: what was still to be filled in was meant for the old ones.
  if (tool === BROWSER_FORM) forgetFill(link);
  let news = '';
  const takeNews = () => {
    news = link.handoff.take();
    return news;
  };
  // Whoever waits for the person's decision asks for it by itself.
  const head = tool === BROWSER_WATCH && args.until === UNTIL_PERSON ? '' : takeNews();
  const told = (text: string) => (head ? `${head}\n${text}` : text);
  const isPdf = async () => (await unlessUnanswered(link.bridge('contentType', {}), () => '')) === PDF;
  const numbersFrom = run.known.pages.get(id) ?? null;
  const page = { link, tabId: id, place: () => placeNow(run, tab), numbersFrom, learned: {}, takeNews };
  const readHere = async (signal: AbortSignal) => {
    if (tool === BROWSER_READ && (await isPdf())) return null;
    const readPage = () => read({ ...page, signal }, args);
    return NUMBERING.has(tool) ? withNumbers({ ...page, signal }, readPage) : readPage();
  };
  try {
    const reading = await tabs.holdTab(sessionID, id, readHere, run.signal, args.until !== UNTIL_PERSON);
    const answer =
      reading === null
        ? await pageText(run, tab)
        : await unlessElsewhere(run, tab, (now) => {
            const output = pageContent(toldText(told(reading.output), now.url));
            const outcome = head ? 'person-decided' : reading.outcome;
            return { ...about(now, timed(run, { outcome, output })), ...tabNews(now, page.learned) };
          });
    if (reading === null || answer.consent) link.handoff.giveBack(news);
    return answer;
  } catch (error) {
    // The next answer tells of it.
    link.handoff.giveBack(news);
    return interruption(run, tab, error, NO_ANSWER);
  }
}

/** What a page says, as far as it has room, without the secrets of its address. */
export function toldText(text: string, url: string): string {
  const told = text.length > MAX_CHARS ? cutText(text, MAX_CHARS) + CUT : text;
  return told.replace(FRAGMENT, (_, fragment: string) => `адрес: …${shownFragment(url, fragment)}`);
}

/** What is secret in it shows by the whole address only. */
function shownFragment(url: string, fragment: string): string {
  const address = shownAddress(`${withoutFragment(url)}#${fragment}`);
  return address.includes('#') ? address.slice(address.indexOf('#')) : '#';
}

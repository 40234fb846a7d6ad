import { BROWSER_READ } from '../../contract/tool-names.ts';
import { withoutHiddenCharacters } from '../../shared/hidden-characters.ts';
import { pageWords } from '../../shared/page-words.ts';
import type { TabSummary, TabText } from '../browser/agent/agent-tabs.ts';
import { pageContent } from './page-content.ts';
import { shownAddress } from './shown-address.ts';
import { unlessElsewhere } from './site-request.ts';
import { interruption, unknownTab } from './tab-problems.ts';
import { about, done, type Told, type ToolAnswer, type ToolRun } from './tool-run.ts';

const PAGE_TEXT_LIMIT = 24_000;

/** The whole text of a tab, a window at a time. */
export async function pageText(run: ToolRun, tab: TabSummary): Promise<ToolAnswer> {
  const { id } = tab;
  try {
    const text = await run.tabs.text(run.sessionID, id, run.signal);
    if (!text) return unknownTab(id);
    return await unlessElsewhere(run, tab, (now) => about(now, describe(id, text, run.args.from)));
  } catch (error) {
    const output = `The page in ${id} could not be read right now; it may still be loading. Try again in a moment.`;
    return interruption(run, tab, error, { outcome: 'page-not-read', output });
  }
}

function describe(id: string, read: TabText, from: unknown): Told {
  if (read.pdf && !read.document.ok) {
    const output = `The PDF document in ${id} was not read: ${read.document.reason}`;
    return { outcome: 'page-not-read', output };
  }
  const [source, text] = read.pdf
    ? ['Source: PDF document, converted to Markdown', withoutGaps(read.document.ok ? read.document.value : '')]
    : [`Source element: ${read.source}`, withoutGaps(inTidyLines(read.text))];
  const shown = textWindow(text, from) || `[the ${read.pdf ? 'document' : 'page'} has no text]`;
  return done(`${source}\n${pageContent(`URL: ${shownAddress(read.url)}\n\n${shown}`)}`);
}

const inTidyLines = (text: string) =>
  text
    .split('\n')
    .map((line) => line.replace(/[ \t\u00A0]+/g, ' ').trim())
    .join('\n');

/** As it is shown, without what can't be seen: the places told of it hold for that. */
const withoutGaps = (text: string) =>
  pageWords(withoutHiddenCharacters(text))
    .replace(/\n{3,}/g, '\n\n')
    .trim();

export function textWindow(text: string, from: unknown, limit = PAGE_TEXT_LIMIT): string {
  const asked = typeof from === 'number' && Number.isFinite(from) ? Math.floor(from) : 0;
  const start = wholeCharacter(text, Math.min(Math.max(asked, 0), text.length));
  const end = wholeCharacter(text, Math.min(start + limit, text.length));
  const shown = text.slice(start, end);
  const place = `showed characters ${start}–${end} of ${text.length}`;
  if (end < text.length) return `${shown}\n\n[truncated: ${place}; continue with ${BROWSER_READ}{from:${end}}]`;
  return start > 0 && shown !== '' ? `${shown}\n\n[end of page text: ${place}]` : shown;
}

/** The place itself, or the one before where it would part the halves of a character. */
function wholeCharacter(text: string, place: number): number {
  return /^[\uD800-\uDBFF][\uDC00-\uDFFF]/.test(text.slice(place - 1, place + 1)) ? place - 1 : place;
}

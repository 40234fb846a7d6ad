import { isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import {
  BROWSER_COMMANDS,
  BROWSER_FIND,
  BROWSER_FORM,
  BROWSER_LINKS,
  BROWSER_LOOK,
  BROWSER_READ,
  BROWSER_TABLE,
  BROWSER_WATCH,
  type PageReadingTool,
} from '../../../contract/tool-names.ts';
import { NO_TABLES } from '../../../page-scripts/commands/reading-commands.ts';
import { unlessStopped } from '../../browser/agent/stop-errors.ts';
import { done, type Told } from '../tool-run.ts';
import { fieldLine } from './form-fields.ts';
import { markClickables } from './mark-clickables.ts';
import { overview, type WatchedPage } from './overview.ts';
import { readFields, specsOf } from './page-fields.ts';
import { unlessUnanswered } from './page-silence.ts';
import { watchPage } from './watch-page.ts';
import { UNTIL_PERSON, watchPerson } from './watch-person.ts';

interface PageBeingRead extends WatchedPage {
  readonly tabId: string;
  /** What the person has decided, for the answer; empty when it was told before. */
  takeNews(): string;
}

type Read = (page: PageBeingRead, args: JsonObject) => Promise<Told>;

/** What each reading tool tells of a page. The arguments are the model's own: what is of no use among them is left out. */
export const PAGE_READINGS: Readonly<Record<string, Read> & Record<PageReadingTool, Read>> = {
  async [BROWSER_LOOK](page, { max }) {
    const seen = await overview(page, typeof max === 'number' ? max : undefined);
    const { title, address } = await page.place();
    return done(`вкладка ${page.tabId} · ${title}\n${address}\n${seen}`);
  },
  async [BROWSER_LINKS]({ link }, args) {
    await markClickables(link);
    return done(await link.bridge('links', textsIn(args, 'area', 'goal')));
  },
  async [BROWSER_FIND]({ link }, args) {
    const wanted = textsIn(args, 'text', 'kind');
    const found = await link.bridge('find', wanted);
    if (!found.needFields) return done(found.text);
    return done((await link.bridge('find', { ...wanted, fields: specsOf(await readFields(link)) })).text);
  },
  async [BROWSER_READ](page, args) {
    // Whoever reads on has had the page scrolled through before.
    const loaded = await loadMore(page, args.more ?? (args.from ? false : undefined));
    const text = await page.link.bridge('read', { ...textsIn(args, 'section', 'goal'), ...numbersIn(args, 'from') });
    return done(text + loaded);
  },
  async [BROWSER_TABLE]({ link }, args) {
    const output = await link.bridge('table', { ...textsIn(args, 'n', 'as'), ...numbersIn(args, 'from', 'rows') });
    if (output === NO_TABLES) return { outcome: 'no-tables', output };
    return { outcome: output.startsWith('✗') ? 'no-such-table' : 'done', output };
  },
  [BROWSER_COMMANDS]: async ({ link }) => done((await link.bridge('commands', {})).text),
  [BROWSER_WATCH]: (page, { until, sec }) =>
    until === UNTIL_PERSON ? watchPerson(page, sec, page.takeNews) : watchPage(page, readUntil(until)),
  async [BROWSER_FORM]({ link }) {
    const fields = (await readFields(link)).filter(({ field }) => !field.inPageFrame);
    if (fields.length === 0) return { outcome: 'no-fields', output: '∅ полей на странице нет' };
    const drawn = link.bridge('outline', { fields: specsOf(fields) });
    const form = await unlessUnanswered(drawn, () => fields.map(({ id, field }) => fieldLine(field, id)).join('\n'));
    const dialog = fields.find(({ field }) => field.dialog !== null)?.field.dialog;
    return done(dialog ? `⚠ окно «${dialog}»\n${form}` : form);
  },
};

/** Those that tell elements by number without an overview. */
export const NUMBERING: ReadonlySet<string> = new Set([
  ...[BROWSER_LINKS, BROWSER_FIND, BROWSER_TABLE, BROWSER_COMMANDS, BROWSER_FORM],
]);

const STUDY = { primitive: 'study', params: { maxScreens: 10, maxSec: 8 } };
/** Its last round may take longer than it should. */
const STUDY_MS = 30_000;

/** Scrolls through a page that holds back what it has further down, and tells what has come of it. */
async function loadMore({ link, signal }: WatchedPage, more: unknown): Promise<string> {
  // Whoever looks a form over before they press its button needs the page to stand still.
  if (more === false || link.handoff.pending !== null) return '';
  if (more !== true && !(await unlessUnanswered(link.bridge('needsMore', {}), () => false))) return '';
  const studied = unlessUnanswered(link.bridge('push', { step: STUDY }, STUDY_MS), () => null);
  const study = await unlessStopped(studied, signal).catch((error: unknown) => {
    link.bridge('cancel', {}).catch(() => {}); // It must not scroll against the person.
    throw error;
  });
  if (typeof study !== 'object' || study === null) return '';
  const { loadedMore, screens, reachedEnd } = study;
  const parts = loadedMore > 0 ? `да, ${loadedMore} раз` : 'новых частей нет';
  return `\nдогружено прокруткой: ${parts} · экранов ${screens} · ${reachedEnd ? 'до конца' : 'не до конца (≤10 экранов)'}`;
}

function readUntil(until: unknown) {
  if (typeof until === 'string' && until !== '') return until;
  return isJsonObject(until) && typeof until.text === 'string' ? { text: until.text } : undefined;
}

const textsIn = <Name extends string>(args: JsonObject, ...names: readonly Name[]) =>
  ofKind<Name, string>(args, names, 'string');

const numbersIn = <Name extends string>(args: JsonObject, ...names: readonly Name[]) =>
  ofKind<Name, number>(args, names, 'number');

function ofKind<Name extends string, Value>(args: JsonObject, names: readonly Name[], kind: 'string' | 'number') {
  const given = names.filter((name) => typeof args[name] === kind).map((name) => [name, args[name]]);
  return Object.fromEntries(given) as { readonly [Each in Name]?: Value };
}

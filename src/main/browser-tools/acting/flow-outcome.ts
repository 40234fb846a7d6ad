import type { AnswerOf } from '../../../page-scripts/commands/page-commands.ts';
import { withoutFragment } from '../../../shared/web-address.ts';
import { comesToRest } from '../../browser/agent/come-to-rest.ts';
import { type AwaitsAnswer, awaitChanges, noteRequests } from '../reading/awaited-changes.ts';
import { newPage, overview } from '../reading/overview.ts';
import { unlessUnanswered } from '../reading/page-silence.ts';
import { shownAddress, shownTitle } from '../shown-address.ts';
import { type ActedPage, arriveOnPage, noteBaseline } from './acted-page.ts';
import type { FlowStep } from './flow-steps.ts';
import { performSteps } from './perform-steps.ts';

const NEW_TAB_MOST_MS = 5000;
/** Within it a page shows what goes with another place in it, such as a button to its top. */
const SCROLLED_MS = 300;
export const STOPPED_WRITE =
  'страница хотела отправить данные, но они не ушли: этот шаг за человеком — попроси его нажать самому, а если страница пуста, обновить её';
const FILE_WANTED =
  'страница просит файл: его выбирает человек — передай ему эту кнопку (handoff) или попроси нажать самому';

export interface FlowTelling {
  /** No overview of a new page, or after a failure. */
  readonly quiet?: boolean;
  /** An overview also where the page has stayed. */
  readonly look?: boolean;
  /** Why nothing may have changed, where the page knows of no reason. */
  readonly whyNothing?: string;
  /** The steps may lead to another view of a site that loads no new document for it. */
  readonly mayChangeView?: boolean;
}

type PageKey = AnswerOf<'pageKey'>;

/** What the tab showed before the agent did something there. */
interface Before {
  readonly address: string;
  readonly navigations: number;
  readonly tabs: ReadonlySet<string>;
  readonly key: PageKey | null;
  readonly awaitsAnswer: AwaitsAnswer;
}

export async function beforeFlow(page: ActedPage, steps: readonly FlowStep[]): Promise<Before> {
  const { link } = page;
  if (link.isLoading) await arriveOnPage(page);
  await revealFirst(page, steps);
  await noteBaseline(page);
  return {
    address: (await page.place()).address,
    navigations: link.navigations,
    tabs: new Set((await page.tabs()).map(({ id }) => id)),
    key: await keyOf(page),
    awaitsAnswer: await noteRequests(link),
  };
}

/** What comes into view by scrolling to a button is none of its doing. */
async function revealFirst(page: ActedPage, steps: readonly FlowStep[]): Promise<void> {
  const [show, press] = steps;
  if (!(show && press && 'primitive' in show && 'primitive' in press)) return;
  if (show.primitive !== 'show' || press.primitive !== 'click') return;
  const { link, numbersFrom: doc } = page;
  const reveal = { ...press, primitive: 'reveal' };
  const found = await link.bridge('targets', { steps: [show, reveal], doc });
  if (found.error || (await performSteps(page, found.steps)) !== 'scrolled') return;
  await link.bridge('settle', { max: SCROLLED_MS });
}

/** Adds what has come of all steps: another page, a change of this one, new tabs. Gives whether they led to another page. */
export async function tellOutcome(page: ActedPage, before: Before, telling: FlowTelling): Promise<boolean> {
  const { done, hands, link } = page;
  const isPress = telling.mayChangeView === true;
  const isOver = async () =>
    hands.stoppedWrite ||
    hands.wantedFile ||
    (await openedSince(page, before)).length > 0 ||
    (isPress && hasMoved(before.key, await keyOf(page)));
  const changes = (await hasLeft(page, before)) ? null : await awaitChanges({ ...page, ...before, isPress, isOver });
  const key = await keyOf(page);
  const hasNewView = isPress && hasMoved(before.key, key);
  if (changes === null || hasNewView || (await hasLeft(page, before))) {
    // Nothing is told of a site before the person has agreed to it.
    if (!(await page.isAllowed())) return true;
    const isSameDocument = link.navigations === before.navigations;
    done.push(await newPage(page, { quiet: telling.quiet === true, ...(isSameDocument && { heading: key?.head }) }));
    const opened = await newTabs(page, before);
    // A page that may not send its form has begun to leave, and stands where it was.
    if (hands.stoppedWrite) done.push(`⚠ ${STOPPED_WRITE}`);
    done.push(...opened);
    return true;
  }
  const opened = await newTabs(page, before);
  const forPerson = hands.stoppedWrite ? STOPPED_WRITE : hands.wantedFile ? FILE_WANTED : null;
  const why = forPerson ?? (changes.why || telling.whyNothing);
  const hasNews = changes.lines.length > 0 || opened.length > 0;
  if (hasNews) done.push(...changes.lines, ...(forPerson ? [`⚠ ${forPerson}`] : []));
  else done.push(`∅ ничего не изменилось${why ? ` — ${why}` : ''}`);
  if (telling.look) done.push('—', await overview(page));
  done.push(...opened);
  return opened.length > 0;
}

async function hasLeft({ link, place }: ActedPage, { navigations, address }: Before): Promise<boolean> {
  return link.navigations !== navigations || withoutFragment((await place()).address) !== withoutFragment(address);
}

const keyOf = ({ link }: ActedPage) => unlessUnanswered(link.bridge('pageKey', {}), () => null);

const hasMoved = (before: PageKey | null, now: PageKey | null) =>
  before !== null && now !== null && (before.url !== now.url || (now.head !== '' && now.head !== before.head));

const openedSince = async (page: ActedPage, { tabs: known }: Before) =>
  (await page.tabs()).filter(({ id }) => !known.has(id));

async function newTabs(page: ActedPage, before: Before): Promise<readonly string[]> {
  const opened = await openedSince(page, before);
  if (opened.length === 0) return [];
  // Their titles come with their first lines, and what they want to send with the rest.
  await comesToRest(() => opened.some(({ id }) => page.isLoading(id)), NEW_TAB_MOST_MS, page.signal);
  const lines = (await openedSince(page, before)).map(async (tab) => {
    const active = tab.active ? ' (теперь активна)' : '';
    if (tab.active) page.learned.activeTab = tab.id;
    if (!(await page.isAllowed(tab))) return `↗ новая вкладка на сайте без согласия человека${active}`;
    return `↗ новая вкладка: ${shownTitle(tab) || '…'} · ${shownAddress(tab.url)}${active}`;
  });
  return Promise.all(lines);
}

import type { PageField } from '../../../page-scripts/commands/reading-commands.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { comesToRest } from '../../browser/agent/come-to-rest.ts';
import type { PageLink } from '../../browser/agent/page-link.ts';
import { pause } from '../../time/clock.ts';
import { markClickables } from './mark-clickables.ts';
import { readFields, specsOf } from './page-fields.ts';
import { unlessUnanswered } from './page-silence.ts';

const FIELDS_RETRY_MS = 250;
const REST_MOST_MS = 8000;

/** Where a tab is, as the model reads it. */
export interface PagePlace {
  readonly title: string;
  readonly address: string;
  /** Why nothing has come from there, or null: what the tab holds then belongs to the page before, or to no site. */
  readonly failure: string | null;
}

/** What the model learns of the tab by an answer, as far as that is written. */
export interface Learned {
  /** The key of the page whose elements the model knows by number from now on; null: there is another page, and of none. */
  key?: string | null;
  /** The tab that has come forward in place of this one. */
  activeTab?: string;
}

/** A page as the agent works with it during one call. */
export interface WatchedPage {
  readonly link: PageLink;
  place(): Promise<PagePlace>;
  readonly signal: AbortSignal;
  /** The key of the page that the model's numbers are from; null: it knows none in this tab. */
  readonly numbersFrom: string | null;
  readonly learned: Learned;
}

/** For what tells elements by number. Those of a page that comes in the middle count as unknown. */
export async function withNumbers<Answer>(
  { link, learned }: WatchedPage,
  tell: () => Promise<Answer>,
): Promise<Answer> {
  const { doc } = await link.bridge('docKey', {});
  const answer = await tell();
  learned.key = doc;
  return answer;
}

/** Waits until the page has loaded; one that goes on loading is taken as far as it is. */
export const pageRests = ({ link, signal }: WatchedPage, mostMs = REST_MOST_MS) =>
  comesToRest(() => link.isLoading, mostMs, signal);

export const notLoaded = (failure: string) => `страница не загрузилась (${failure})`;

/** Where the tab has come to, and what is there. */
export async function newPage(
  page: WatchedPage,
  { heading, quiet = false }: { readonly heading?: string | undefined; readonly quiet?: boolean } = {},
): Promise<string> {
  await pageRests(page);
  const { title, address, failure } = await page.place();
  const head = `→ ${heading || title} · ${address}`;
  page.learned.key = null;
  if (failure !== null) return `${head}\n✗ ${notLoaded(failure)}`;
  return quiet ? head : `${head}\n${await overview(page)}`;
}

/** What is on the screen, with a number for each element. */
export async function overview(page: WatchedPage, max?: number): Promise<string> {
  const { link, signal } = page;
  const seen = withNumbers(page, async () => {
    const fields = await fieldsIfAny(link, signal);
    await markClickables(link);
    return link.bridge('look', { fields, ...(max !== undefined && { max }) });
  });
  return unlessUnanswered(seen, (error) => `(обзор недоступен: ${messageOf(error)})`);
}

/** A page that draws itself anew may have lost them in the middle. */
async function fieldsIfAny(link: PageLink, signal: AbortSignal): Promise<readonly PageField[]> {
  const first = await unlessUnanswered(readFields(link), () => null);
  if (first) return specsOf(first);
  await pause(FIELDS_RETRY_MS, signal);
  return specsOf(await unlessUnanswered(readFields(link), () => []));
}

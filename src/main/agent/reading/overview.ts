import { messageOf } from '../../../shared/message-of.ts';
import { comesToRest } from '../../browser/agent/come-to-rest.ts';
import type { TabSpirit } from '../../browser/agent/tab-spirit.ts';
import type { PageField } from '../../page-commands/reading-commands.ts';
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

/** A page as the agent works with it during one call. */
export interface WatchedPage {
  readonly spirit: TabSpirit;
  place(): Promise<PagePlace>;
  readonly signal: AbortSignal;
}

/** Waits until the page has loaded; one that goes on loading is taken as far as it is. */
export const pageRests = ({ spirit, signal }: WatchedPage, mostMs = REST_MOST_MS) =>
  comesToRest(() => spirit.isLoading, mostMs, signal);

export const notLoaded = (failure: string) => `страница не загрузилась (${failure})`;

/** Where the tab has come to, and what is there. */
export async function newPage(
  page: WatchedPage,
  { heading, quiet = false }: { readonly heading?: string | undefined; readonly quiet?: boolean } = {},
): Promise<string> {
  await pageRests(page);
  const { title, address, failure } = await page.place();
  const head = `→ ${heading || title} · ${address}`;
  if (failure !== null) return `${head}\n✗ ${notLoaded(failure)}`;
  return quiet ? head : `${head}\n${await overview(page.spirit, page.signal)}`;
}

/** What is on the screen, with a number for each element. */
export async function overview(spirit: TabSpirit, signal: AbortSignal, max?: number): Promise<string> {
  const seen = (async () => {
    const fields = await fieldsIfAny(spirit, signal);
    await markClickables(spirit);
    return spirit.bridge('look', { fields, ...(max !== undefined && { max }) });
  })();
  return unlessUnanswered(seen, (error) => `(обзор недоступен: ${messageOf(error)})`);
}

/** A page that draws itself anew may have lost them in the middle. */
async function fieldsIfAny(spirit: TabSpirit, signal: AbortSignal): Promise<readonly PageField[]> {
  const first = await unlessUnanswered(readFields(spirit), () => null);
  if (first) return specsOf(first);
  await pause(FIELDS_RETRY_MS, signal);
  return specsOf(await unlessUnanswered(readFields(spirit), () => []));
}

import { messageOf } from '../../../shared/message-of.ts';
import { comesToRest } from '../../browser/agent/come-to-rest.ts';
import type { TabSpirit } from '../../browser/agent/tab-spirit.ts';
import type { PageField } from '../../page-commands/reading-commands.ts';
import { pause } from '../../time/clock.ts';
import { markClickables } from './mark-clickables.ts';
import { readFields, specsOf } from './page-fields.ts';
import { unlessUnanswered } from './page-silence.ts';

const FIELDS_RETRY_MS = 250;
const SETTLE_AT_MOST_MS = 8000;

/** A page as the agent works with it during one call. */
export interface WatchedPage {
  readonly spirit: TabSpirit;
  /** Where the tab is now, as the model reads it. */
  place(): Promise<{ readonly title: string; readonly address: string }>;
  readonly signal: AbortSignal;
}

/** Where the tab has come to and what is there, once it has loaded; one that goes on loading is read as far as it is. */
export async function newPage(
  { spirit, place, signal }: WatchedPage,
  { heading, quiet = false }: { readonly heading?: string | undefined; readonly quiet?: boolean } = {},
): Promise<string> {
  await comesToRest(() => spirit.isLoading, SETTLE_AT_MOST_MS, signal);
  const { title, address } = await place();
  const head = `→ ${heading || title} · ${address}`;
  return quiet ? head : `${head}\n${await overview(spirit, signal)}`;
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

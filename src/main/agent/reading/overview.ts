import { messageOf } from '../../../shared/message-of.ts';
import type { TabSpirit } from '../../browser/agent/tab-spirit.ts';
import type { PageField } from '../../page-commands/reading-commands.ts';
import { pause } from '../../time/clock.ts';
import { markClickables } from './mark-clickables.ts';
import { readFields, specsOf } from './page-fields.ts';
import { unlessUnanswered } from './page-silence.ts';

const FIELDS_RETRY_MS = 250;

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

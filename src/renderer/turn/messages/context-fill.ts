import type { CatalogModel } from '../../../shared/catalog-model.ts';
import { compactionThreshold, engineModelLimit } from '../../../shared/model-limit.ts';
import { type EngineRecord, recordOf } from '../../engine/engine-record.ts';
import type { MessageRecord } from '../../thread-runtime/thread-message.ts';

const WARNING_PERCENT = 70;
/** The warning comes at least this much of the window before the conversation is summed up. */
const WARNING_MARGIN_PERCENT = 10;

/** The error of an answer that didn't fit even after its conversation was summed up again and again. */
export const COMPACTION_LIMIT_FAILURE =
  'Даже сжатый разговор не помещается — выключите часть коннекторов или выберите модель с большим окном';

/** How much of a model's window a conversation takes, in tokens. */
export interface ContextFill {
  readonly used: number;
  readonly window: number;
  /** Where the engine sums the conversation up. */
  readonly compactsAt: number;
  /** Of the window, at most 1. */
  readonly share: number;
  /** Of the window; more than 100 when the conversation is too long for the model. */
  readonly percent: number;
  readonly level: 'normal' | 'warning' | 'full';
}

export function contextFill(
  model: Pick<CatalogModel, 'contextWindow' | 'maxOutputTokens'>,
  used: number,
): ContextFill | null {
  const limit = engineModelLimit(model);
  if (!limit) return null;
  const { context: window } = limit;
  const compactsAt = compactionThreshold(limit);
  const warnsAt = Math.min((window * WARNING_PERCENT) / 100, compactsAt - (window * WARNING_MARGIN_PERCENT) / 100);
  const early = used >= warnsAt ? 'warning' : 'normal';
  return {
    used,
    window,
    compactsAt,
    share: Math.min(used / window, 1),
    percent: Math.round((used / window) * 100),
    level: used >= compactsAt ? 'full' : early,
  };
}

/** A short count, such as «12.5k». */
export function tokensLabel(value: number): string {
  const whole = Math.round(value);
  if (whole < 1000) return String(whole);
  const thousands = countedIn(1000, value);
  return thousands < 1000 ? `${thousands}k` : `${countedIn(1_000_000, value)}M`;
}

/** To one decimal below 100. */
function countedIn(unit: number, value: number): number {
  return value / unit < 100 ? Math.round(value / (unit / 10)) / 10 : Math.round(value / unit);
}

/** What the conversation took of the model's window after this message of the engine. */
export function answerTokens({ role, summary, tokens }: EngineRecord): number | null {
  const counts = role === 'assistant' && summary !== true ? recordOf(tokens) : null;
  if (!counts) return null;
  const { total, input, output } = counts;
  const { read, write } = recordOf(counts.cache) ?? {};
  const used = countOf(total) || [input, output, read, write].reduce<number>((sum, count) => sum + countOf(count), 0);
  return used > 0 ? used : null;
}

const countOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0);

export function lastAnswerTokens(messages: readonly MessageRecord[]): number {
  const answer = messages.findLast(({ role, metadata }) => role === 'assistant' && metadata?.custom.usedTokens);
  return answer?.metadata?.custom.usedTokens ?? 0;
}

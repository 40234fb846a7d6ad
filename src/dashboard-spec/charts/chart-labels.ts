import type { Cell } from '../slices/slice-results.ts';

const OTHER_BUCKET_LABEL = /^(?:прочее|прочие|другое|другие|остальные|остальное|others?)(?:\s*[(:—–-]|$)/i;
const TOTAL_LABEL = /^(?:итого|всего|totals?|grand total)$/i;
const TOTAL_PREFIX = /^итого[\s:,—–-]/i;

/** What gathers the smallest is called. */
export const OTHER_BUCKET = 'Прочее';

/** A category that gathers what has none of its own: «Прочее», «Другие (12)». */
export const isOtherBucket = (label: Cell) => OTHER_BUCKET_LABEL.test(String(label).trim());

export function isTotalLabel(label: Cell): boolean {
  const text = String(label).trim().replace(/[.:]$/, '');
  return TOTAL_LABEL.test(text) || TOTAL_PREFIX.test(text);
}

/** They name a series that may well hold one value throughout. */
export const PLAN_TOKENS: ReadonlySet<string> = new Set([
  ...['план', 'плана', 'цель', 'норма', 'норматив', 'бюджет'],
  ...['target', 'plan', 'goal', 'budget'],
]);

export const hasToken = (text: string, words: ReadonlySet<string>) =>
  text
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .some((word) => words.has(word));

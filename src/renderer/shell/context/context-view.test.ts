/*
 * Checks the arithmetic behind the context figures without rendering anything. The cases go from
 * the bare window, through splitting a total over rows and parts, to what a compaction changes,
 * and end with the texts. They share one estimate with round sums, so that expected figures can be
 * worked out by hand.
 */
import { expect, test } from 'vitest';
import type { ContextBreakdown } from '../../../shared/context-breakdown.ts';
import { apportion, contextView, SEARCH_PART, searchableNote, shareLabel, summaryLabel } from './context-view.ts';

const LARGE = { contextWindow: 200_000, maxOutputTokens: 64_000 };

/**
 * Adds up to 1000, with connector tools, rules and files at 100 each. A count of 1000 therefore
 * leaves every row as it is.
 */
const ESTIMATE = {
  messages: 600,
  systemTools: 100,
  connectorTools: [
    { name: 'jira', tokens: 50 },
    { name: SEARCH_PART, tokens: 50 },
  ],
  foundBySearch: 0,
  rules: 100,
  skills: [],
  connectorInstructions: 0,
  files: [
    { name: 'a.pdf', tokens: 66 },
    { name: 'b.pdf', tokens: 34 },
  ],
};
/**
 * Brings the sum to 1100, and adds the row that is left out when search has found nothing.
 */
const found = { ...ESTIMATE, foundBySearch: 100 };
const summedUp = (summaryTokens: number, estimate: ContextBreakdown['estimate'] = found) => ({
  estimate,
  compaction: { summaryTokens },
});

// This window keeps 32,000 for the summary. At 150,000 used, 50,000 are left and 18,000 of them
// are free; at 180,000 the remaining 20,000 all go to the reserve. Past the window both stop at
// zero, but the percentage goes on to 105.
test.each([
  [100_000, { percent: 50, level: 'normal' }, 32_000, 68_000],
  [150_000, { percent: 75, level: 'warning' }, 32_000, 18_000],
  [180_000, { percent: 90, level: 'full' }, 20_000, 0],
  [210_000, { percent: 105, level: 'full' }, 0, 0],
])('of %i tokens in a large window there is this much left', (used, fill, reserve, free) => {
  expect(contextView(LARGE, used, null)).toMatchObject({ fill, reserve, free, rows: null });
  expect(contextView({}, used, null)).toBeNull();
});

// Shares are rounded down, and what is missing goes to the largest remainders. For 10 over 1, 2
// and 3.5 the exact shares are 1.54, 3.08 and 5.38; rounded down they make 9, so the first gets
// one more. Equal remainders favour the earlier place. Weights of zero give zeros, whatever the
// total.
test.each([
  [10, [1, 1, 1], [4, 3, 3]],
  [7, [2, 0, 5], [2, 0, 5]],
  [10, [1, 2, 3.5], [2, 3, 5]],
  [0, [1, 2], [0, 0]],
  [5, [0, 0], [0, 0]],
])('%i in proportion to %j is %j', (total, weights, shares) => {
  expect(apportion(total, weights)).toEqual(shares);
});

const tokensOf = (breakdown: ContextBreakdown, used = 1001) =>
  Object.fromEntries(contextView(LARGE, used, breakdown)?.rows?.map(({ key, tokens }) => [key, tokens]) ?? []);

test('the rows come to what the model has counted, and their parts to them', () => {
  // One more than the estimate's sum, to force rounding: messages come to 600.6 and take the odd
  // token, giving 601.
  const view = contextView(LARGE, 1001, { estimate: ESTIMATE, compaction: null });
  const rows = view?.rows ?? [];
  expect(rows.map(({ key }) => key)).toEqual([
    'messages',
    'systemTools',
    'connectorTools',
    'systemPrompt',
    'skills',
    'connectorInstructions',
    'files',
  ]);
  const sum = (parts: readonly { readonly tokens: number }[]) => parts.reduce((so, { tokens }) => so + tokens, 0);
  expect(sum(rows)).toBe(1001);
  // Rows without parts are skipped, as their empty lists would add up to 0.
  for (const { tokens, parts } of rows) if (parts.length > 0) expect(sum(parts)).toBe(tokens);
});

test('after a compaction the summary stands for what was said, for the files and for what was found', () => {
  expect(tokensOf(summedUp(30), 1100)).toMatchObject({ messages: 30, foundBySearch: 0, systemTools: 100, files: 0 });
  const view = contextView(LARGE, 1100, summedUp(30));
  // The summary's 30 plus 100 each for system tools, connector tools and rules.
  expect(view).toMatchObject({ approximate: true, sizeUnknown: false, fill: { used: 330 } });
  expect(view && summaryLabel(view)).toBe('Примерно 0\u00a0% занято');
});

// In the first two cases 190,000 would be 'full', but that count is from before the summary, so
// the level falls back to 'normal'.
test.each([
  ['the summary says nothing of its size', summedUp(0), 190_000, true],
  ['nothing was measured', summedUp(30, null), 190_000, true],
  ['there is no answer yet', summedUp(30), 0, false],
])('the size after a compaction isn’t guessed when %s', (_, breakdown, used, sizeUnknown) => {
  expect(contextView(LARGE, used, breakdown)).toMatchObject({
    approximate: false,
    sizeUnknown,
    fill: { used, level: 'normal' },
  });
});

test.each([
  ['connectorTools', { tools: 1, skills: 3 }, 'ещё 1 инструмент доступен через поиск'],
  ['connectorTools', { tools: 11, skills: 3 }, 'ещё 11 инструментов доступны через поиск'],
  ['skills', { tools: 1, skills: 3 }, 'ещё 3 навыка доступны через поиск'],
  ['skills', { tools: 1, skills: 0 }, null],
  ['skills', { tools: 1, skills: null }, null],
  ['files', { tools: 1, skills: 3 }, null],
])('under %s with %j to be found stands %j', (key, searchable, note) => {
  const notes = (estimate: ContextBreakdown['estimate']) => {
    const rows = contextView(LARGE, 1000, { estimate, compaction: null })?.rows ?? [];
    return rows.filter((row) => row.key === key).map((row) => searchableNote(row, rows, searchable));
  };
  expect(notes(ESTIMATE)).toEqual([note]);
  // Without the search tools among the connectors' parts the model can't find anything more, so no
  // note is due.
  expect(notes({ ...ESTIMATE, connectorTools: [] })).toEqual([null]);
});

// Zero stays a plain 0, while a tiny share shows a decimal to tell it from nothing.
test.each([
  [0, '0'],
  [0.04, '0,0'],
  [4.26, '4,3'],
  [12.5, '13'],
])('%d of a hundred is %s percent', (tokens, share) => {
  expect(shareLabel(tokens, 100)).toBe(`${share}\u00a0%`);
});

/*
 * Checks how dates are laid out along an axis: sorted, with missing periods filled in, or left as
 * they are when filling makes no sense.
 */
import { expect, test } from 'vitest';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { DateGrain } from '../formatting/dates.ts';
import { datePlaces } from './date-places.ts';
import { chartOf, ROUBLES } from './test-chart.ts';

/**
 * `counted` is always set, so the grain comes from its `grains` and not from the column's meaning;
 * a case overrides single fields of it.
 */
const of = (grain: DateGrain, dates: readonly string[], counted: Partial<ShownChart['counted']> = {}) => {
  const rows = dates.map((date) => [date, 1]);
  const chart = chartOf('line', { x: 'x', y: 'y' }, { x: { t: 'date', grain }, y: ROUBLES }, rows);
  const how = { ...{ joins: {}, shares: [], grains: { x: grain }, cut: false, ranked: false }, ...counted };
  return datePlaces({ ...chart, counted: how }, 'x', dates);
};

// November 30 ends its month, so the places added after it are month ends too, down to February
// 29.
test.each<[DateGrain, string[], string[]]>([
  ['month', ['2025-01-01', '2024-11-01'], ['2024-11-01', '2024-12-01', '2025-01-01']],
  ['month', ['2023-11-30', '2024-03-31'], ['2023-11-30', '2023-12-31', '2024-01-31', '2024-02-29', '2024-03-31']],
  ['week', ['2025-03-24', '2025-04-07'], ['2025-03-24', '2025-03-31', '2025-04-07']],
  ['quarter', ['2024-10-01', '2025-04-01'], ['2024-10-01', '2025-01-01', '2025-04-01']],
  ['year', ['2022', '2024'], ['2022', '2023-01-01', '2024']],
])('each missing %s has its place in %j', (grain, dates, places) => {
  expect(of(grain, dates)).toEqual({ cats: places, step: grain });
});

// A century of days lacks 36 524 of them, over the limit of 10 000, so none is filled in.
test.each<[string, string[], Partial<ShownChart['counted']>]>([
  ['the best days', ['2024-01-01', '2024-01-05'], { ranked: true }],
  ['days of a century', ['1924-01-01', '2024-01-01'], {}],
  ['names of months', ['январь 2025', 'март 2025'], { grains: {} }],
])('%s stand side by side, and no changes are told between them', (_, dates, counted) => {
  expect(of('day', dates, counted)).toEqual({ cats: dates });
});

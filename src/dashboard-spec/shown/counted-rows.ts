/*
 * Works out from a slice and its result what a chart must know before it merges or judges rows:
 * how measures join, which are shares of sums, the periods of date columns, and whether rows were
 * cut. The date columns found by dateGrains are handed to isRanked, so the grains have to come
 * first.
 */
import { grainOfDates } from '../charts/date-periods.ts';
import { addsUp, groupsOf, isSum, type Slice, sliceOutputIds } from '../slices/slice.ts';
import type { SliceResult } from '../slices/slice-results.ts';
import type { Counted } from './shown-spec.ts';

/** What a chart has to know of the slice that it draws. */
export function countedRows(slice: Slice, result: SliceResult): Counted {
  const measures = slice.measures.map((measure) => {
    const semantic = result.columns.find(({ id }) => id === measure.id)?.semantic;
    return { ...measure, semantic: measure.semantic ?? semantic };
  });
  const joins: Counted['joins'] = {};
  for (const measure of measures) {
    const { id, agg, share } = measure;
    // The largest of several maximums is the maximum of them all, so min and max join by
    // themselves, but not as shares.
    if (addsUp(measure)) joins[id] = 'sum';
    else if (!share && (agg === 'min' || agg === 'max')) joins[id] = agg;
  }
  const shares = measures.filter((measure) => measure.share && isSum(measure)).map(({ id }) => id);
  const grains = dateGrains(slice, result);
  return { joins, shares, grains, cut: result.truncated, ranked: isRanked(slice, result, Object.keys(grains)) };
}

function dateGrains(slice: Slice, { columns, rows }: SliceResult): Counted['grains'] {
  const groups = groupsOf(slice);
  const grains: Counted['grains'] = {};
  for (const [place, { id, semantic }] of columns.entries()) {
    if (semantic.t !== 'date') continue;
    const group = groups.find(({ column, as = column }) => as === id);
    // Of dates that nobody has put into periods the server says "day".
    const given = group?.grain ?? (group?.semantic || semantic.grain !== 'day' ? semantic.grain : undefined);
    // A bare "day" goes in as undefined, which leaves the period to be found from the values.
    const grain = grainOfDates(
      rows.map((row) => row[place] ?? null),
      given,
    );
    if (grain) grains[id] = grain;
  }
  return grains;
}

/** Whether rows between two dates were left out for being small. */
function isRanked(slice: Slice, { truncated }: SliceResult, dates: readonly string[]): boolean {
  const { measures } = sliceOutputIds(slice);
  const ranking = slice.order.findIndex(({ by }) => measures.includes(by));
  // A cut list ordered by revenue lost its small rows; one ordered by month and then revenue lost
  // its last months instead.
  return truncated && ranking >= 0 && !slice.order.slice(0, ranking).some(({ by }) => dates.includes(by));
}

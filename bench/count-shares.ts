/*
 * Times the same grouped sum over 100,000 rows with and without shares of the total, so the ratio
 * shows what the shares add.
 */
import { sliceSchema } from '../src/dashboard-spec/slices/slice.ts';
import { computeSlice } from '../stand-ins/box/dashboards/compute-slice.ts';
import { atOnce } from '../stand-ins/box/dashboards/in-steps.ts';
import { type Figure, ratioOfTimes } from './figure.ts';

const ROWS = 100_000;
const GROUPS = 2000;

/** What shares of a total cost the practice server, as a ratio to the plain sums of the same groups. */
export function benchShares(): Figure[] {
  // 7919 has no factor in common with 2,000, so any 2,000 rows in succession touch each group
  // once, and each group ends up with 50 rows.
  const table = {
    columns: [
      { name: 'client', type: 'integer' as const },
      { name: 'sum', type: 'number' as const },
    ],
    rows: Array.from({ length: ROWS }, (_, row) => [(row * 7919) % GROUPS, row / 4]),
  };
  const counting = (share: boolean) => {
    const measures = [{ id: 'sum', agg: 'sum', column: 'sum', share }];
    // Parsed once, outside the timed function.
    const slice = sliceSchema.parse({ dataset: 'sales', group_by: ['client'], measures });
    return () => {
      const { rows } = atOnce(computeSlice(slice, table));
      // A result with missing groups would be quicker for the wrong reason, so it throws.
      if (rows.length !== GROUPS) throw new Error(`${rows.length} groups`);
    };
  };
  return [{ name: 'shares of 2,000 groups / their sums', ...ratioOfTimes(counting(true), counting(false)) }];
}

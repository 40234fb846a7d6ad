import { sliceSchema } from '../src/dashboard-spec/slice.ts';
import { computeSlice } from '../stand-ins/box/dashboards/compute-slice.ts';
import { atOnce } from '../stand-ins/box/dashboards/in-steps.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const ROUNDS = 15;
const ROWS = 100_000;
const GROUPS = 2000;

/** What shares of a total cost the practice server, as a ratio to the plain sums of the same groups. */
export function benchShares(): Figure[] {
  const table = {
    columns: [
      { name: 'client', type: 'integer' as const },
      { name: 'sum', type: 'number' as const },
    ],
    rows: Array.from({ length: ROWS }, (_, row) => [(row * 7919) % GROUPS, row / 4]),
  };
  const time = (share: boolean) => {
    const measures = [{ id: 'sum', agg: 'sum', column: 'sum', share }];
    const slice = sliceSchema.parse({ dataset: 'sales', group_by: ['client'], measures });
    const started = performance.now();
    const { rows } = atOnce(computeSlice(slice, table));
    if (rows.length !== GROUPS) throw new Error(`${rows.length} groups`);
    return performance.now() - started;
  };
  const ratios: number[] = [];
  // The first rounds only warm the code up.
  for (let round = -3; round < ROUNDS; round += 1) {
    const ratio = time(true) / time(false);
    if (round >= 0) ratios.push(ratio);
  }
  return [{ name: 'shares of 2,000 groups / their sums', ...medianAndSpread(ratios) }];
}

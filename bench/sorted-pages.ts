import { clientRows } from '../src/renderer/dashboards/data/client-rows.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const ROWS = 100_000;
const ROUNDS = 9;
const PAGE = 50;

/** The next page of a sorted table of 100,000 rows, as a ratio to the click that sorted it. */
export async function benchSortedPages(): Promise<Figure[]> {
  const rows = Array.from({ length: ROWS }, (_, index) => [`Заказ № ${(index * 7919) % ROWS}`]);
  const sort = { column: 'order', direction: 'asc' } as const;
  const ratios: number[] = [];
  // The first rounds only warm the code up.
  for (let round = -2; round < ROUNDS; round += 1) {
    const source = clientRows([{ id: 'order', title: 'Заказ', semantic: { t: 'text' } }], rows);
    const started = performance.now();
    await source.page({ offset: 0, limit: PAGE, sort });
    const sorted = performance.now();
    await source.page({ offset: PAGE, limit: PAGE, sort });
    if (round >= 0) ratios.push((performance.now() - sorted) / (sorted - started));
  }
  return [{ name: 'next page of 100,000 rows / sorting', ...medianAndSpread(ratios) }];
}

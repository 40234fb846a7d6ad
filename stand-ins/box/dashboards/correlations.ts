import { CORRELATION_MIN_ROWS } from '../../../src/dashboard-spec/vocabulary.ts';
import { type Cell, cellReader, type Row, type Table } from './table.ts';

/**
 * How strongly each column rises with each other, by Spearman: a row for every pair, in both orders. Pauses between the
 * pairs.
 */
export function* correlate(
  table: Table,
  rows: readonly Row[],
  columns: readonly string[],
): Generator<undefined, Row[]> {
  const numbers = columns.map((column) => Array.from(rows, cellReader(table, column)));
  /** Columns without gaps have the same ranks in every pair. */
  const ranksOfWhole: Float64Array[] = [];
  const found = new Map<string, Row>();
  for (const [x, first] of numbers.entries()) {
    for (const [y, second] of numbers.entries()) {
      if (y < x) continue;
      yield;
      const shared = [...rows.keys()].filter((row) => first[row] !== null && second[row] !== null);
      const ranksOfShared = (cells: readonly Cell[]) => ranksOf(Float64Array.from(shared, (row) => Number(cells[row])));
      const ranks = [x, y].map((column) => {
        if (shared.length < rows.length) return ranksOfShared(numbers[column]!);
        ranksOfWhole[column] ??= ranksOfShared(numbers[column]!);
        return ranksOfWhole[column];
      });
      const rho = shared.length < CORRELATION_MIN_ROWS ? null : correlation(ranks[0]!, ranks[1]!);
      for (const pair of [`${x} ${y}`, `${y} ${x}`]) found.set(pair, [rho, shared.length]);
    }
  }
  return columns.flatMap((one, x) => columns.map((other, y) => [one, other, ...found.get(`${x} ${y}`)!]));
}

/** Equal numbers share the middle of their places. */
function ranksOf(numbers: Float64Array): Float64Array {
  const sorted = numbers.toSorted();
  const ranks = new Map<number, number>();
  for (let start = 0, end = 0; start < sorted.length; start = end) {
    while (end < sorted.length && sorted[end] === sorted[start]) end += 1;
    ranks.set(sorted[start]!, (start + end - 1) / 2);
  }
  return numbers.map((number) => ranks.get(number)!);
}

/** Null when one of them never varies. */
function correlation(ones: Float64Array, others: Float64Array): number | null {
  // Ranks are the places, however they are shared.
  const mean = (ones.length - 1) / 2;
  let [both, one, other] = [0, 0, 0];
  for (const [place, rank] of ones.entries()) {
    const [x, y] = [rank - mean, others[place]! - mean];
    both += x * y;
    one += x * x;
    other += y * y;
  }
  return one === 0 || other === 0 ? null : Math.max(-1, Math.min(1, both / Math.sqrt(one * other)));
}

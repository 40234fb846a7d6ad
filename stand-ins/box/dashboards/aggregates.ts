import type { SliceAggregate } from '../../../src/dashboard-spec/vocabulary.ts';
import { type Cell, compareFilled, type FilledCell } from './table.ts';

/** What the filled cells of a group come to. */
export const AGGREGATES: Readonly<Record<SliceAggregate, (cells: readonly FilledCell[]) => Cell>> = {
  sum: (cells) => (cells.length > 0 ? sumOf(cells) : null),
  count: (cells) => cells.length,
  count_distinct: (cells) => new Set(cells).size,
  avg: (cells) => (cells.length > 0 ? sumOf(cells) / cells.length : null),
  min: (cells) => extreme(cells, -1),
  max: (cells) => extreme(cells, 1),
  median: (cells) => quantile(cells, 0.5),
  p25: (cells) => quantile(cells, 0.25),
  p75: (cells) => quantile(cells, 0.75),
};

/** These make no sense of anything but numbers. */
export const AGGREGATES_OF_NUMBERS: ReadonlySet<SliceAggregate> = new Set(['sum', 'avg', 'median', 'p25', 'p75']);

// Sums of decimal fractions would otherwise end in digits that nobody has written.
const sumOf = (cells: readonly FilledCell[]) =>
  Number(cells.reduce<number>((sum, cell) => sum + Number(cell), 0).toPrecision(15));

function extreme(cells: readonly FilledCell[], sign: 1 | -1): Cell {
  let found: Cell = null;
  for (const cell of cells) if (found === null || sign * compareFilled(cell, found) > 0) found = cell;
  return found;
}

/** Between two numbers, what lies in proportion between them. */
function quantile(cells: readonly FilledCell[], part: number): Cell {
  const sorted = Float64Array.from(cells, Number).sort();
  const place = part * (sorted.length - 1);
  const [below, above] = [sorted[Math.floor(place)], sorted[Math.ceil(place)]];
  return below === undefined || above === undefined ? null : below + (above - below) * (place - Math.floor(place));
}

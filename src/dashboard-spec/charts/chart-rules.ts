import type { ShownChart } from '../shown/shown-spec.ts';
import { cellsOf } from './chart-columns.ts';
import { repairChartEncoding } from './chart-encoding.ts';
import { additivityFallback, hierarchyToTreemap, radialFallback } from './chart-fallbacks.ts';
import { foldLines, foldParts } from './chart-folds.ts';
import { checkLimits } from './chart-limits.ts';
import { dropTotals, dropWeakSeries } from './chart-series.ts';
import { sortBarsDescending, sortCircleByRank, sortPath, sortTotalLast } from './chart-sorting.ts';
import { checkStructure } from './chart-structure.ts';

const BARS_SORTED = 'bars sorted by value, descending';

/** Each takes the chart as the one before has left it, and tells what it has changed. */
const MENDS: readonly ((chart: ShownChart) => string[])[] = [
  dropWeakSeries,
  dropTotals,
  hierarchyToTreemap,
  additivityFallback,
  radialFallback,
  foldParts,
  foldLines,
  flatBubbles,
];

function flatBubbles(chart: ShownChart): string[] {
  const { size } = chart.enc;
  if (chart.type !== 'bubble' || cellsOf(chart, size).some((cell) => typeof cell === 'number' && cell > 0)) return [];
  return [
    `size column "${size}" has no positive values; every bubble is drawn at the minimum size, so the size says nothing`,
  ];
}

/** What the chart rules have made of a chart. */
export interface ChartVerdict {
  /** Mended, sorted and folded. */
  readonly chart: ShownChart;
  /** Tells the model what was mended. */
  readonly repaired: readonly string[];
  /** What its author has to know of the picture: mostly that it isn't the one that was asked for. */
  readonly changed: readonly string[];
  /** Tells the model what it has to change; the chart can be drawn only without any. */
  readonly errors: readonly string[];
  /** Tells the person why the chart isn't drawn. */
  readonly reasons: readonly string[];
}

/** Mends, folds and sorts a chart, and tells what keeps it from being drawn. */
export function applyChartRules(given: ShownChart): ChartVerdict {
  // Rows and columns are replaced, never written to, so they needn't be copied.
  const chart: ShownChart = { ...given, enc: { ...given.enc }, data: { ...given.data } };
  const reasons: string[] = [];
  const moved = repairChartEncoding(chart);
  const faults = checkStructure(chart, reasons);
  if (faults.length > 0) return { chart, repaired: moved, changed: [], errors: faults, reasons };
  const changed = MENDS.flatMap((mend) => mend(chart));
  const errors = checkLimits(chart, reasons);
  const repaired = [...moved, ...changed];
  if (errors.length === 0) {
    if (!sortCircleByRank(chart) && sortBarsDescending(chart)) repaired.push(BARS_SORTED);
    sortTotalLast(chart);
    sortPath(chart);
  }
  return { chart, repaired, changed, errors, reasons };
}

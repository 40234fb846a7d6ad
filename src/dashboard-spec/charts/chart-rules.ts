import type { ShownChart } from '../shown/shown-spec.ts';
import { cellsOf, semanticTypeOf } from './chart-columns.ts';
import { repairChartEncoding } from './chart-encoding.ts';
import { additivityFallback, hierarchyToTreemap, radialFallback } from './chart-fallbacks.ts';
import { type AddsUp, foldLines } from './chart-folds.ts';
import { checkLimits } from './chart-limits.ts';
import { dropTotals, dropWeakSeries } from './chart-series.ts';
import { sortBarsDescending, sortCircleByRank, sortPath } from './chart-sorting.ts';
import { checkStructure } from './chart-structure.ts';

const ADDITIVE_SEMANTICS: ReadonlySet<string | undefined> = new Set(['count', 'money', 'number']);
const BARS_SORTED = 'bars sorted by value, descending';

/** Each takes the chart as the one before has left it, and tells what it has changed. */
const MENDS: readonly ((chart: ShownChart, addsUp: AddsUp) => string[])[] = [
  dropWeakSeries,
  dropTotals,
  hierarchyToTreemap,
  additivityFallback,
  radialFallback,
  foldLines,
  flatBubbles,
];

export interface ChartRulesOptions {
  /** Shares among the values are known to add up to a whole. */
  readonly measuresChecked?: boolean;
  /** The columns whose values are sums, counts or shares of them: no others are added up. Without it, units decide. */
  readonly additive?: ReadonlySet<string>;
}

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
  /** Tells the model what it has to change; the chart can be drawn only without any. */
  readonly errors: readonly string[];
  /** Tells the person why the chart isn't drawn. */
  readonly reasons: readonly string[];
}

/** Mends, folds and sorts a chart, and tells what keeps it from being drawn. */
export function applyChartRules(given: ShownChart, options: ChartRulesOptions = {}): ChartVerdict {
  // Rows and columns are replaced, never written to, so they needn't be copied.
  const chart: ShownChart = { ...given, enc: { ...given.enc }, data: { ...given.data } };
  const { additive } = options;
  const addsUp = (id: string) => additive?.has(id) ?? ADDITIVE_SEMANTICS.has(semanticTypeOf(chart, id));
  const reasons: string[] = [];
  const repaired = repairChartEncoding(chart);
  const faults = checkStructure(chart, reasons, options.measuresChecked);
  if (faults.length > 0) return { chart, repaired, errors: faults, reasons };
  for (const mend of MENDS) repaired.push(...mend(chart, addsUp));
  const errors = checkLimits(chart, reasons);
  if (errors.length === 0) {
    if (!sortCircleByRank(chart) && sortBarsDescending(chart)) repaired.push(BARS_SORTED);
    sortPath(chart);
  }
  return { chart, repaired, errors, reasons };
}

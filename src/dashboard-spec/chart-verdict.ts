import type { ShownChart } from './shown-spec.ts';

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

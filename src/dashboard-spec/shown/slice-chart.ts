/*
 * Joins a stored chart with the computed result of its slice and decides what is drawn. The
 * chart's slice name is swapped for the rows themselves, and applyChartRules judges the whole.
 * Faults that depend on the slice are then looked for in the chart as the rules left it. Without a
 * slice definition the verdict of the rules is final.
 */
import { tellFaults } from '../charts/chart-faults.ts';
import { applyChartRules, type ChartVerdict } from '../charts/chart-rules.ts';
import type { Slice } from '../slices/slice.ts';
import type { SliceResult } from '../slices/slice-results.ts';
import type { ChartV2 } from '../version-2/spec-v2.ts';
import { countedRows } from './counted-rows.ts';
import type { ShownChart } from './shown-spec.ts';
import { countHistogram, crowdedPoint, lostRows, withoutValues } from './slice-chart-faults.ts';

/** The columns and rows of a slice as blocks hold them. */
export const tableOf = ({ columns, rows }: SliceResult) => ({
  columns: columns.map(({ id, title, semantic }) => ({ id, title, semantic })),
  rows,
});

export const provenanceOf = ({ dataset }: SliceResult) => ({ dataset: dataset.id, metrics: [] });

/** What is drawn of a chart once its slice is computed. */
export function sliceChartWithRules(
  { slice: name, ...chart }: ChartV2,
  slice: Slice | undefined,
  result: SliceResult,
): ChartVerdict {
  // Both the chart and its enc are copied, so setting an encoding here leaves the stored chart as
  // it was.
  const given: ShownChart = {
    ...chart,
    enc: { ...chart.enc },
    data: tableOf(result),
    ...(slice && { counted: countedRows(slice, result) }),
    provenance: provenanceOf(result),
  };
  // Checked on the chart as given, before the rules. This fault replaces errors of the rules,
  // while other errors end the function at the next return.
  const uncounted = slice && countHistogram(given, name, slice);
  const verdict = applyChartRules(given);
  if (!slice || (verdict.errors.length > 0 && !uncounted)) return verdict;
  // The first fault found wins, so the author is told one at a time.
  const fault = uncounted ?? withoutValues(verdict.chart, name) ?? crowdedPoint(verdict.chart, name, slice);
  const reasons: string[] = [];
  if (fault) return { ...verdict, errors: tellFaults([fault], reasons), reasons };
  return { ...verdict, changed: [...verdict.changed, ...lostRows(verdict.chart, name, slice)] };
}

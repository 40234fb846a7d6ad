import { applyChartRules, type ChartVerdict } from '../charts/chart-rules.ts';
import { addsUp, type Slice } from '../slices/slice.ts';
import type { SliceResult } from '../slices/slice-results.ts';
import type { ChartV2 } from '../version-2/spec-v2.ts';
import type { ShownChart } from './shown-spec.ts';

/** The columns and rows of a slice as blocks hold them. */
export const tableOf = ({ columns, rows }: SliceResult) => ({
  columns: columns.map(({ id, title, semantic }) => ({ id, title, semantic })),
  rows,
});

export const provenanceOf = ({ dataset }: SliceResult) => ({ dataset: dataset.id, metrics: [] });

/** What is drawn of a chart once its slice is computed. */
export function sliceChartWithRules(
  { slice: _, ...chart }: ChartV2,
  slice: Slice | undefined,
  result: SliceResult,
): ChartVerdict {
  const given: ShownChart = { ...chart, data: tableOf(result), provenance: provenanceOf(result) };
  const additive = result.columns.filter(({ id, semantic }) => {
    const measure = slice?.measures.find((candidate) => candidate.id === id);
    return measure && addsUp({ semantic, ...measure });
  });
  return applyChartRules(given, { measuresChecked: true, additive: new Set(additive.map(({ id }) => id)) });
}

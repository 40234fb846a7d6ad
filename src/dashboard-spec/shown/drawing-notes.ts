import { ownEntry } from '../../contract/json-object.ts';
import type { ChartVerdict } from '../charts/chart-rules.ts';
import type { SliceResults } from '../slices/slice-results.ts';
import type { ArtifactSpecV2 } from '../version-2/spec-v2.ts';
import { scaleNotes } from './scale-notes.ts';
import { sliceChartWithRules } from './slice-chart.ts';

/** So many of the missing lines or bars are named. */
const MAX_NAMED = 20;

/** Tells the author of a dashboard where it is drawn otherwise than it was written. */
export function drawingNotes(spec: ArtifactSpecV2, { slices }: Pick<SliceResults, 'slices'>): string[] {
  const charts = spec.blocks.flatMap((block) => {
    const result = block.kind === 'chart' && ownEntry(slices, block.chart.slice);
    if (!result || result.rows.length === 0) return [];
    const verdict = sliceChartWithRules(block.chart, ownEntry(spec.slices, block.chart.slice), result);
    return notDrawnNote(block.id, verdict) ?? changedNote(block.id, verdict) ?? [];
  });
  return [...charts, ...scaleNotes(spec, slices)];
}

/** Undefined for a chart that can be drawn. */
export const notDrawnNote = (block: string, { errors }: ChartVerdict) =>
  errors.length > 0
    ? `chart "${block}" is not drawn, the person sees a note in its place: ${errors.join('; ')}`
    : undefined;

function changedNote(block: string, { changed, chart: { drawn } }: ChartVerdict): string | undefined {
  if (changed.length === 0) return undefined;
  const missing = drawn?.missing ?? [];
  const names = missing.slice(0, MAX_NAMED).map((name) => JSON.stringify(name));
  if (missing.length > MAX_NAMED) names.push(`${missing.length - MAX_NAMED} more`);
  const told = names.length > 0 ? `; not shown: ${names.join(', ')}` : '';
  return `chart "${block}": ${changed.join('; ')}${told}`;
}

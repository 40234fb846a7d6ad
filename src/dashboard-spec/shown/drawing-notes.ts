/*
 * Compares the charts and texts of a dashboard with the computed results and returns a sentence
 * for each point its author should know. Charts come first: a verdict with errors gives the note
 * that nothing is drawn, otherwise its changes give one. Questions about scale words written
 * behind numbers follow.
 */
import { ownEntry } from '../../contract/json-object.ts';
import type { ChartVerdict } from '../charts/chart-rules.ts';
import { textParts } from '../slices/slice-references.ts';
import type { SliceResults } from '../slices/slice-results.ts';
import { resolveSliceRef } from '../slices/slice-targets.ts';
import { blockTextsV2 } from '../version-2/block-references.ts';
import type { ArtifactSpecV2 } from '../version-2/spec-v2.ts';
import { doubtfulScale } from './fit-to-text.ts';
import { sliceChartWithRules } from './slice-chart.ts';

/** So many of the missing lines or bars are named. */
const MAX_NAMED = 20;

/** Tells the author of a dashboard where it is drawn otherwise than it was written. */
export function drawingNotes(spec: ArtifactSpecV2, { slices }: Pick<SliceResults, 'slices'>): string[] {
  const charts = spec.blocks.flatMap((block) => {
    // Other kinds of block give false here and leave by the same return as charts without a
    // result.
    const result = block.kind === 'chart' && ownEntry(slices, block.chart.slice);
    if (!result || result.rows.length === 0) return [];
    const verdict = sliceChartWithRules(block.chart, ownEntry(spec.slices, block.chart.slice), result);
    // Errors win over changes, and a chart with neither adds nothing, since flatMap drops the
    // empty array.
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
  // With 23 missing lines the note gives 20 names and "3 more".
  if (missing.length > MAX_NAMED) names.push(`${missing.length - MAX_NAMED} more`);
  const told = names.length > 0 ? `; not shown: ${names.join(', ')}` : '';
  return `chart "${block}": ${changed.join('; ')}${told}`;
}

/** Asks the author of a dashboard about texts that may count in thousands or millions what is no such number. */
function scaleNotes({ blocks }: ArtifactSpecV2, slices: SliceResults['slices']): readonly string[] {
  return blocks.flatMap((block) =>
    blockTextsV2(block).flatMap((text) => {
      const { parts } = textParts(text);
      return parts.flatMap((part, index) => {
        const next = parts[index + 1];
        // Only text directly behind a reference can hold its scale word; a reference followed by
        // another one is passed over.
        if (!('ref' in part) || !next || !('text' in next)) return [];
        const found = resolveSliceRef(part.ref, slices);
        if (!found.ok || typeof found.value !== 'number') return [];
        const { value, column } = found;
        // 12.3 in a rouble column before " млн ₽" gives "млн", because it is below a million;
        // 12345678 gives null, as there the word only repeats the scale.
        const word = doubtfulScale(value, column.semantic, next.text);
        if (word === null) return [];
        return [
          `block "${block.id}": {{${part.ref.text}}} is ${value}, and the text says "${word}" after it; if the column isn't kept in that scale, leave the word out: the number is shown with its own`,
        ];
      });
    }),
  );
}

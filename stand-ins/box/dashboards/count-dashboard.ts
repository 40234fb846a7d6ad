/*
 * Counts what a dashboard shows and sorts what it finds into errors and notes. countDashboard
 * first fills slices with a result for each slice it can compute, then resolves the references of
 * the blocks against them, and at last checks conditions and charts, so the slices have to be done
 * first. References that can't be resolved become errors; misfits, empty results, conditions that
 * don't hold and charts that aren't drawn become notes.
 */
import type { ArtifactNote, ArtifactProblemCode } from '../../../src/contract/artifacts.ts';
import { notDrawnNote } from '../../../src/dashboard-spec/shown/drawing-notes.ts';
import { sliceChartWithRules } from '../../../src/dashboard-spec/shown/slice-chart.ts';
import type { Slice } from '../../../src/dashboard-spec/slices/slice.ts';
import type { SliceResult, SliceResults } from '../../../src/dashboard-spec/slices/slice-results.ts';
import { resolveSliceRef } from '../../../src/dashboard-spec/slices/slice-targets.ts';
import { shownSliceRefs } from '../../../src/dashboard-spec/version-2/block-references.ts';
import type { ChartV2 } from '../../../src/dashboard-spec/version-2/spec-v2.ts';
import { checkCondition } from './check-condition.ts';
import { computeSlice } from './compute-slice.ts';
import type { ComputableDashboard, DraftRefusal } from './read-draft.ts';
import { sliceMisfits } from './slice-misfits.ts';

export interface CountingNote extends ArtifactNote {
  readonly code: ArtifactProblemCode;
}
/**
 * The save route refuses a dashboard that has errors, but stores one that has only notes and sends
 * them along.
 */
interface CountedDashboard {
  readonly sliceResults: SliceResults;
  /** Numbers that it shows and that there aren't. */
  readonly errors: DraftRefusal['errors'];
  /** What its author may want to change. */
  readonly notes: readonly CountingNote[];
}

/** A dashboard of the first version carries its numbers itself. */
export const NOTHING_TO_COUNT = { sliceResults: null, errors: [], notes: [] } as const;

/**
 * All numbers of a dashboard; of a dataset that isn't given, those that are known. Pauses on the way, for others to be
 * answered.
 */
export function* countDashboard(
  { spec, datasets }: Pick<ComputableDashboard, 'spec' | 'datasets'>,
  known: SliceResults['slices'] = {},
): Generator<undefined, CountedDashboard> {
  const slices: Record<string, SliceResult> = {};
  const notes: CountingNote[] = [];
  for (const [name, slice] of Object.entries(spec.slices)) {
    yield;
    const dataset = datasets.get(slice.dataset);
    if (!dataset) {
      // Without its dataset a slice keeps the result known from before, or stays absent from
      // slices.
      if (known[name]) slices[name] = known[name];
      continue;
    }
    const misfits = sliceMisfits(slice, dataset);
    if (misfits.length > 0) {
      // A slice that doesn't fit gets no result, and its one note stands for all that follows from
      // it: blocks that refer to it add no errors.
      notes.push({ code: 'slices_failed', message: misfits.join('; '), slice: name });
      continue;
    }
    const computed = yield* computeSlice(slice, dataset);
    slices[name] = { dataset: { id: dataset.id, version: dataset.version }, ...computed };
    if (computed.rows.length > 0) continue;
    const message = `slice "${name}" returned no rows, so nothing can be drawn from it; check its filter`;
    notes.push({ code: 'empty_slice', message, slice: name });
  }

  const errors = spec.blocks.flatMap((block, index) =>
    shownSliceRefs(block).flatMap((reference) => {
      // Slices without any result are passed over too, so an error needs a slice with rows, such
      // as one with 3 rows where a single value is wanted.
      const found = resolveSliceRef(reference, slices);
      // An empty slice has its note: maybe there is nothing to show just now.
      if (found.ok || !slices[reference.slice]?.rows.length) return [];
      return { block: block.id, message: `blocks[${index}] ("${block.id}"): ${found.error}` };
    }),
  );

  const insights: SliceResults['insights'] = {};
  for (const block of spec.blocks) {
    yield;
    if (block.kind === 'insight' && block.condition) {
      // Null means that the condition could not be worked out, which is not the same as false, so
      // it is asked for first.
      const holds = checkCondition(block.condition, slices);
      insights[block.id] = { status: holds === null ? 'unknown' : holds ? 'holds' : 'broken' };
      notes.push(...conditionNotes(block.id, block.condition, holds));
    }
    if (block.kind === 'chart') {
      const { id, chart } = block;
      const result = slices[chart.slice];
      // A chart whose slice has no result gets no note here.
      if (result) notes.push(...chartNotes(id, chart, spec.slices[chart.slice]!, result));
    }
  }
  return { sliceResults: { slices, insights }, errors, notes };
}

function conditionNotes(block: string, condition: string, holds: boolean | null): CountingNote[] {
  // Null counts as false here, so only a condition that holds leaves early.
  if (holds) return [];
  const told = `the condition of "${block}", ${JSON.stringify(condition)},`;
  return holds === null
    ? [
        {
          code: 'condition_unknown',
          block,
          message: `${told} could not be checked; compare single values that the slices give`,
        },
      ]
    : [
        {
          code: 'condition_false',
          block,
          message: `${told} is false for the computed numbers; correct the finding or leave it out`,
        },
      ];
}

function chartNotes(id: string, chart: ChartV2, slice: Slice, result: SliceResult): CountingNote[] {
  // An empty result that was computed just now has its empty_slice note already.
  if (result.rows.length === 0) return [];
  const message = notDrawnNote(id, sliceChartWithRules(chart, slice, result));
  return message === undefined ? [] : [{ code: 'chart_not_drawn', message, block: id, slice: chart.slice }];
}

import type { ArtifactNote, ArtifactProblemCode } from '../../../src/contract/artifacts.ts';
import { sliceChartWithRules } from '../../../src/dashboard-spec/shown/slice-chart.ts';
import type { Slice } from '../../../src/dashboard-spec/slices/slice.ts';
import type { SliceResult, SliceResults } from '../../../src/dashboard-spec/slices/slice-results.ts';
import { resolveSliceRef } from '../../../src/dashboard-spec/slices/slice-targets.ts';
import { shownSliceRefs } from '../../../src/dashboard-spec/version-2/block-references.ts';
import type { ChartV2 } from '../../../src/dashboard-spec/version-2/spec-v2.ts';
import { checkCondition } from './check-condition.ts';
import { computeSlice } from './compute-slice.ts';
import type { ComputableDashboard, DraftRefusal } from './read-draft.ts';
import { DATASET_VERSION } from './stored-datasets.ts';

interface Note extends ArtifactNote {
  readonly code: ArtifactProblemCode;
}
interface CountedDashboard {
  readonly ok: true;
  readonly sliceResults: SliceResults;
  /** What its author may want to change. */
  readonly notes: readonly Note[];
}

/** All numbers of a dashboard. Pauses on the way, for others to be answered. */
export function* countDashboard({
  spec,
  datasets,
}: ComputableDashboard): Generator<undefined, CountedDashboard | DraftRefusal> {
  const slices: Record<string, SliceResult> = {};
  const notes: Note[] = [];
  for (const [name, slice] of Object.entries(spec.slices)) {
    yield;
    const computed = yield* computeSlice(slice, datasets.get(slice.dataset)!);
    slices[name] = { dataset: { id: slice.dataset, version: DATASET_VERSION }, ...computed };
    if (computed.rows.length > 0) continue;
    const message = `slice "${name}" returned no rows, so nothing can be drawn from it; check its filter`;
    notes.push({ code: 'empty_slice', message, slice: name });
  }

  const errors = spec.blocks.flatMap((block, index) =>
    shownSliceRefs(block).flatMap((reference) => {
      const found = resolveSliceRef(reference, slices);
      // An empty slice has its note: maybe there is nothing to show just now.
      if (found.ok || slices[reference.slice]?.rows.length === 0) return [];
      return { block: block.id, message: `blocks[${index}] ("${block.id}"): ${found.error}` };
    }),
  );
  if (errors.length > 0) return { ok: false, errors };

  const insights: SliceResults['insights'] = {};
  for (const block of spec.blocks) {
    yield;
    if (block.kind === 'insight' && block.condition) {
      const holds = checkCondition(block.condition, slices);
      insights[block.id] = { status: holds === null ? 'unknown' : holds ? 'holds' : 'broken' };
      notes.push(...conditionNotes(block.id, block.condition, holds));
    }
    if (block.kind === 'chart') {
      const { id, chart } = block;
      notes.push(...chartNotes(id, chart, spec.slices[chart.slice]!, slices[chart.slice]!));
    }
  }
  return { ok: true, sliceResults: { slices, insights }, notes };
}

function conditionNotes(block: string, condition: string, holds: boolean | null): Note[] {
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

function chartNotes(id: string, chart: ChartV2, slice: Slice, result: SliceResult): Note[] {
  if (result.rows.length === 0) return [];
  const { errors } = sliceChartWithRules(chart, slice, result);
  if (errors.length === 0) return [];
  const message = `chart "${id}" is not drawn, the person sees a note in its place: ${errors.join('; ')}`;
  return [{ code: 'chart_not_drawn', message, block: id, slice: chart.slice }];
}

import { sliceResultsSchema } from '../slices/slice-results.ts';
import { parseArtifactSpec } from '../version-1/parse-spec-v1.ts';
import { parseArtifactSpecV2, READ_OPTIONS_V2 } from '../version-2/parse-spec-v2.ts';
import { isArtifactSpecV2 } from '../version-2/spec-v2.ts';
import { materializeSpecV2 } from './materialize-spec-v2.ts';
import type { ShownSpec } from './shown-spec.ts';

export type ShownReading = { readonly ok: true; readonly spec: ShownSpec } | { readonly ok: false };

/** For dashboards that are only shown: nobody is there to mend them. */
const READ_OPTIONS = { strictAmounts: () => false, strictText: () => false };

/** Reads a stored dashboard for drawing. One whose numbers haven't been computed is never shown. */
export function readShownSpec(input: unknown): ShownReading {
  if (!isArtifactSpecV2(input)) {
    const read = parseArtifactSpec(input, READ_OPTIONS);
    return read.ok ? { ok: true, spec: read.spec } : { ok: false };
  }
  const read = parseArtifactSpecV2(input, READ_OPTIONS_V2);
  if (!read.ok) return { ok: false };
  const { data: results } = sliceResultsSchema.safeParse(input.sliceResults);
  return results ? { ok: true, spec: materializeSpecV2(read.spec, results) } : { ok: false };
}

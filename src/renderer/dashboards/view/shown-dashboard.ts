/*
 * Reads unknown input into a spec for the views. A failed reading and a version 2 spec pass
 * through as they are; in other specs, grades that begin with "file_" fall to DEFAULT_GRADE,
 * except on sources that are files themselves.
 */
import { readShownSpec, type ShownReading } from '../../../dashboard-spec/shown/read-shown-spec.ts';
import type { ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { isArtifactSpecV2 } from '../../../dashboard-spec/version-2/spec-v2.ts';
import { DEFAULT_GRADE, type Grade } from '../../../dashboard-spec/vocabulary.ts';

/** Reads a dashboard for the views. */
export function shownSpec(input: unknown): ShownReading {
  const read = readShownSpec(input);
  return read.ok && !isArtifactSpecV2(input) ? { ok: true, spec: withoutFileGrades(read.spec) } : read;
}

const isReadFromFile = (grade: Grade) => grade.startsWith('file_');

/** Before the server computed dashboards, every number was the model's own, whatever it said of it. */
function withoutFileGrades(spec: ShownSpec): ShownSpec {
  // An item with another grade is passed on as the same object. A lowered one is a copy, so the
  // spec that was read isn't changed.
  const lowered = <Item extends { readonly grade: Grade }>(item: Item): Item =>
    isReadFromFile(item.grade) ? { ...item, grade: DEFAULT_GRADE } : item;
  return {
    ...spec,
    values: Object.fromEntries(Object.entries(spec.values).map(([id, value]) => [id, lowered(value)])),
    sources: spec.sources.map((source) => (source.kind === 'file' ? source : lowered(source))),
    datasets: spec.datasets.map(lowered),
    metrics: spec.metrics.map(lowered),
  };
}

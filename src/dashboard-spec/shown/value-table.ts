/*
 * Gathers the numbers of a dashboard into a table where each has an id, a unit, a grade and the
 * row it came from. valueFor resolves a reference, answers with plain text when the cell is
 * missing or textual, and otherwise enters the number and has metricFor record how it is computed.
 * The calls share values, metrics and idsByKey, which grow as references are met. The caller gets
 * the first two as live objects, so they are complete only after the last valueFor call.
 */
import { ownEntry } from '../../contract/json-object.ts';
import { describeSlice } from '../slices/describe-slice.ts';
import { MISSING, type SliceRef } from '../slices/slice-references.ts';
import type { Cell, ResultColumn, SliceResult, SliceResults } from '../slices/slice-results.ts';
import { resolveSliceRef, sliceTarget } from '../slices/slice-targets.ts';
import type { ArtifactSpecV2 } from '../version-2/spec-v2.ts';
import type { Grade } from '../vocabulary.ts';
import { fitToText } from './fit-to-text.ts';
import type { ShownSpec } from './shown-spec.ts';
import type { FoundValue } from './shown-text.ts';

type Datasets = ArtifactSpecV2['datasets'];
type Metric = ShownSpec['metrics'][number];

/**
 * Keyed by the origin type itself, so an origin added there without a grade here doesn't compile.
 */
const ORIGIN_GRADES: Readonly<Record<NonNullable<Datasets[number]['origin']>, Grade>> = {
  web: 'external',
  conversation: 'user_words',
  passport: 'file_extracted',
};

/** Only tables that came with a call have an origin; the others are files. */
export const gradeOfOrigin = (origin: Datasets[number]['origin']): Grade =>
  origin ? ORIGIN_GRADES[origin] : 'file_exact';

/** The numbers that a dashboard shows, each entered where it is first named. */
export function createValueTable(spec: ArtifactSpecV2, results: SliceResults['slices']) {
  const grades = new Map(spec.datasets.map(({ id, origin }) => [id, gradeOfOrigin(origin)]));
  // A dataset that the spec doesn't list is graded like one without an origin, as file_exact.
  const gradeOfDataset = (id: string) => grades.get(id) ?? gradeOfOrigin(undefined);
  const values: ShownSpec['values'] = {};
  const metrics = new Map<string, Metric>();
  const idsByKey = new Map<string, string>();

  /** The text after a number tells which of its units are written there already. */
  function valueFor(ref: SliceRef, textAfter = ''): FoundValue {
    const found = resolveSliceRef(ref, results);
    // An empty cell and a failed reference look the same to the reader; the error text is dropped
    // here.
    if (!found.ok || found.value === null) return { text: MISSING };
    const { value, column, result, cells } = found;
    if (typeof value === 'string') return { text: value };
    const { semantic, after } = fitToText(value, column.semantic, textAfter);
    // The unit is part of the key because the text after a number can change it. One reference
    // fitted to two units gets two entries, and «s.n[0]» and «s.n[-3]» stay apart even if they
    // meet in one row.
    const key = JSON.stringify([ref.text, semantic]);
    const known = idsByKey.get(key);
    // The entry is reused, but after belongs to this call's text and must not come from an earlier
    // one.
    if (known) return { id: known, after };
    // Nothing is ever removed from idsByKey, so its size gives a fresh id: v1 for the first
    // number, v2 for the second.
    const id = `v${idsByKey.size + 1}`;
    idsByKey.set(key, id);
    const metric = metricFor(ref.slice, column);
    // The value takes its grade from the dataset its result was computed on, the metric from the
    // dataset its slice names.
    const grade = gradeOfDataset(result.dataset.id);
    values[id] = { value, semantic, ...(metric && { metric }), ...rowOf(result, cells), grade };
    return { id, after };
  }

  function metricFor(name: string, column: ResultColumn): string | undefined {
    const slice = ownEntry(spec.slices, name);
    // A result may exist for a slice that the spec doesn't define; its value is then entered
    // without a metric.
    if (!slice) return undefined;
    const id = `${name}.${column.id}`;
    // Values from different rows of one column share a metric, such as «sales.total».
    if (metrics.has(id)) return id;
    // A block of that name hides the slice from whoever asks how it was computed.
    const target = sliceTarget(spec, name);
    metrics.set(id, {
      id,
      title: column.title,
      semantic: column.semantic,
      formula: describeSlice(slice, column.id).join('; '),
      dataset: slice.dataset,
      grade: gradeOfDataset(slice.dataset),
      ...(target.ok && target.slice === name && { slice: name }),
    });
    return id;
  }

  return { valueFor, values, metrics };
}

/** Tells in which row a value stands. */
function rowOf({ columns }: SliceResult, cells: readonly Cell[]) {
  // position counts all columns, measures included, so it still matches the cells of the row after
  // the other columns are skipped.
  const groups = columns.flatMap(({ id, title, role }, position) =>
    role === 'group' ? [{ id, title, cell: cells[position] ?? null }] : [],
  );
  // A total over the whole dataset has no groups, so nothing is said about its row.
  if (groups.length === 0) return {};
  // A group «Месяц» with id month and cell «янв» gives the filter «Месяц: янв» and the point {
  // month: 'янв' }. An empty cell reads «пусто» in the filter but stays null in the point.
  return {
    filter: groups.map(({ title, cell }) => `${title}: ${cell ?? 'пусто'}`).join(', '),
    point: Object.fromEntries(groups.map(({ id, cell }) => [id, cell])),
  };
}

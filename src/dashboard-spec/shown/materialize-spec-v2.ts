/*
 * Turns a parsed dashboard and the server's slice results into the record that views draw. Measure
 * titles are settled first, and a value table is built over the retitled results; the block
 * builders then share its `valueFor`, which answers a reference with the id of a number or with
 * plain text. A block that can't be drawn becomes a note under the same id, so evidence that names
 * it still leads somewhere. Blocks are mapped before `metrics` is copied into the result, so
 * whatever `valueFor` adds in between is included.
 */
import { ownEntry } from '../../contract/json-object.ts';
import { AGG_TITLES } from '../slices/describe-slice.ts';
import type { Slice } from '../slices/slice.ts';
import { MISSING, parseSliceRef } from '../slices/slice-references.ts';
import type { SliceResult, SliceResults } from '../slices/slice-results.ts';
import { sliceTarget } from '../slices/slice-targets.ts';
import { type ArtifactSpecV2, type BlockV2, datasetTitle } from '../version-2/spec-v2.ts';
import type { ShownBlock, ShownSpec } from './shown-spec.ts';
import { shownText } from './shown-text.ts';
import { provenanceOf, sliceChartWithRules, tableOf } from './slice-chart.ts';
import { createValueTable, gradeOfOrigin } from './value-table.ts';

const SHARE_TITLE = 'Доля, %';
const NO_DATA = 'нет данных';
const NOT_DRAWN = 'данные не подходят под его тип';

type Shown<Kind extends ShownBlock['kind']> = Extract<ShownBlock, { kind: Kind }>;
type Given<Kind extends BlockV2['kind']> = Extract<BlockV2, { kind: Kind }>;

/** Puts what the server has computed into a dashboard, which then holds all that its views draw. */
export function materializeSpecV2(spec: ArtifactSpecV2, { slices, insights }: SliceResults): ShownSpec {
  const results = titledResults(spec.slices, slices);
  const { valueFor, values, metrics } = createValueTable(spec, results);
  const evidenceOf = createEvidence(spec);

  const text = (written: string) => shownText(written, valueFor);
  // `said` is passed apart from the title: it is appended after a colon with its stars and line
  // breaks neutralised, and isn't searched for references.
  const note = (id: string, title: string, said: string): Shown<'note'> => ({
    id,
    kind: 'note',
    text: shownText(title, valueFor, said),
  });

  function shownNumber({ id, title, value, compare }: Given<'number'>): ShownBlock {
    // Only a numeric cell gets an id. Any other cell, or a reference that can't be parsed, comes
    // back as text, which a number block can't hold.
    const found = valueNamed(value);
    if ('text' in found) return note(id, title, found.text);
    const base = compare && valueNamed(compare.value);
    const number: Shown<'number'> = { id, kind: 'number', title: text(title), value: found.id };
    // A comparison whose value has no id is dropped, and the number itself is still shown.
    if (compare && base && 'id' in base) {
      number.compare = { label: text(compare.label), value: base.id, good: compare.good };
    }
    return number;
  }

  function valueNamed(written: string) {
    const ref = parseSliceRef(written);
    return ref ? valueFor(ref) : { text: MISSING };
  }

  function shownChart({ id, chart: given }: Given<'chart'>): ShownBlock {
    const result = ownEntry(results, given.slice);
    if (!result) return note(id, given.title, NO_DATA);
    const { chart, errors, reasons } = sliceChartWithRules(given, ownEntry(spec.slices, given.slice), result);
    // Checked before the errors, so a chart without rows is reported as having no data even if its
    // form is wrong, too.
    if (chart.data.rows.length === 0) return note(id, given.title, NO_DATA);
    // Only the first reason is told; NOT_DRAWN stands in where errors come without one.
    if (errors.length > 0) return note(id, given.title, `график не построен — ${reasons[0] ?? NOT_DRAWN}`);
    const title = text(given.title);
    const subtitle = given.subtitle === undefined ? {} : { subtitle: text(given.subtitle) };
    return { id, kind: 'chart', chart: { ...chart, title, ...subtitle } };
  }

  // Unlike a chart, a table with a result but no rows stays a table with its headers; only a
  // missing result makes it a note.
  function shownTable({ id, title, slice, highlight }: Given<'table'>): ShownBlock {
    const result = ownEntry(results, slice);
    if (!result) return note(id, title, NO_DATA);
    // A slice with `limit: 10` gives the ten rows that were asked for, so its table isn't marked
    // as cut; the same truncation without a limit is.
    const isCut = result.truncated && ownEntry(spec.slices, slice)?.limit === undefined;
    return {
      ...{ id, kind: 'table', title: text(title), ...tableOf(result), provenance: provenanceOf(result) },
      ...(highlight && { highlight }),
      ...(isCut && { cut: true }),
    };
  }

  // The condition is left out and its computed status takes its place. The later spreads overwrite
  // the written body, title and evidence, so their order matters; an unknown status leaves no key
  // at all.
  function shownInsight({ condition: _, ...insight }: Given<'insight'>): ShownBlock {
    const status = ownEntry(insights, insight.id)?.status ?? 'unknown';
    return {
      ...insight,
      ...(insight.body !== undefined && { body: text(insight.body) }),
      title: text(insight.title),
      ...evidenceOf(insight.evidence),
      ...(status !== 'unknown' && { status }),
    };
  }

  function shownBlock(block: BlockV2): ShownBlock {
    switch (block.kind) {
      case 'section':
        return { ...block, title: text(block.title) };
      case 'note':
        return { ...block, text: text(block.text) };
      case 'number':
        return shownNumber(block);
      case 'chart':
        return shownChart(block);
      case 'table':
        return shownTable(block);
      case 'insight':
        return shownInsight(block);
    }
  }

  const blocks = spec.blocks.map(shownBlock);
  return {
    title: spec.title,
    ...(spec.label !== undefined && { label: spec.label }),
    sources: spec.sources ?? [],
    datasets: spec.datasets.map(({ id, version, origin, sources = [] }) => ({
      id,
      title: datasetTitle(spec, id),
      version,
      sources,
      grade: gradeOfOrigin(origin),
      recipe: [],
      columns: [],
      ...(origin && { origin }),
    })),
    metrics: [...metrics.values()],
    values,
    blocks,
    rows: spec.rows,
  };
}

/** Gives measures without a title one that says how they are computed. */
function titledResults(slices: ArtifactSpecV2['slices'], results: SliceResults['slices']): SliceResults['slices'] {
  return Object.fromEntries(
    Object.entries(results).map(([name, result]) => {
      const slice = ownEntry(slices, name);
      return [name, slice ? withTitles(slice, result) : result];
    }),
  );
}

function withTitles({ measures }: Slice, result: SliceResult): SliceResult {
  // A share gets the share title whatever its aggregate is.
  const untitled = measures
    .filter(({ title }) => !title)
    .map(({ id, share, agg, column }) => ({ id, column, title: share ? SHARE_TITLE : AGG_TITLES[agg] }));
  const columns = result.columns.map((column) => {
    // A result column whose title equals its id counts as untitled. The role is checked as well,
    // so that a group column is never renamed after a measure.
    const measure =
      column.role === 'measure' && column.title === column.id && untitled.find(({ id }) => id === column.id);
    if (!measure) return column;
    // Two untitled measures with the same title T over columns A and B become "T: A" and "T: B".
    // One without a column keeps the bare T. Titles that the author wrote aren't compared.
    const isShared = untitled.some((other) => other !== measure && other.title === measure.title);
    return { ...column, title: isShared && measure.column ? `${measure.title}: ${measure.column}` : measure.title };
  });
  return { ...result, columns };
}

/** Finds the blocks that show what an insight stands on, and the slices that none of them shows. */
function createEvidence(spec: ArtifactSpecV2) {
  const shownBy = new Map(spec.blocks.map(({ id }) => [id, [id]]));
  const drawnFrom = new Map<string, string[]>();
  for (const block of spec.blocks) {
    // Only charts and tables count as drawing a slice; one used just by a number block or in a
    // text can still become a record.
    const slice = block.kind === 'chart' ? block.chart.slice : block.kind === 'table' ? block.slice : undefined;
    if (slice === undefined) continue;
    const ids = drawnFrom.get(slice) ?? [];
    ids.push(block.id);
    drawnFrom.set(slice, ids);
  }
  const records = new Map(
    Object.entries(spec.slices).flatMap(([slice, { dataset }]) => {
      // A slice that shares its name with a block needs no record, since the lookup below finds
      // the block first. Slices whose target can't be resolved are skipped.
      const target = shownBy.has(slice) || drawnFrom.has(slice) ? null : sliceTarget(spec, slice);
      return target?.ok ? [[slice, { slice, title: target.title, dataset }] as const] : [];
    }),
  );

  return (named: readonly string[]): Pick<Shown<'insight'>, 'evidence' | 'evidenceRecords'> => {
    // A name is tried as a block id first, then as a slice: "total" that is both gives only the
    // block "total". The sets drop repeats, such as a chart named by its id and again through its
    // slice; records are compared by identity, which works because the map returns the same object
    // each time.
    const evidence = new Set(named.flatMap((id) => shownBy.get(id) ?? drawnFrom.get(id) ?? []));
    const evidenceRecords = [...new Set(named.flatMap((id) => records.get(id) ?? []))];
    return { evidence: [...evidence], ...(evidenceRecords.length > 0 && { evidenceRecords }) };
  };
}

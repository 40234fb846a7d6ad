/*
 * Checks one block of a dashboard whose form has already been read against the slices and the
 * block ids around it, and returns plain messages; the caller puts the block's place before them.
 * Faults in the texts come first, then those of a number or an insight, then references to slices,
 * then the slice of a chart or table. Slices are looked up by their own entries, so a name such as
 * "toString" isn't found by inheritance.
 */
import { ownEntry } from '../../contract/json-object.ts';
import { ENC_REFERS_TO } from '../refusal-phrases.ts';
import { addsUp, isSum, type Slice, sliceOutputIds } from '../slices/slice.ts';
import { parseCondition } from '../slices/slice-condition.ts';
import { parseSliceRef, type SliceRef, textParts } from '../slices/slice-references.ts';
import { blockSliceRefs, blockTextsV2, numberValues } from './block-references.ts';
import type { ArtifactSpecV2, BlockV2, ChartV2 } from './spec-v2.ts';

type Slices = ArtifactSpecV2['slices'];
type EncodingV2 = ChartV2['enc'];

/** What is wrong with a block, in words for its author. */
export function blockErrors(
  block: BlockV2,
  { slices }: ArtifactSpecV2,
  blockIds: ReadonlySet<string>,
  strictText: boolean,
): readonly string[] {
  // Lenient reading drops only the faults of the text's form. References in the parts that could
  // be read are still checked further down.
  const errors = strictText ? blockTextsV2(block).flatMap((text) => textParts(text).errors) : [];
  if (block.kind === 'number') {
    for (const value of numberValues(block)) {
      // A value that parses is checked with the other references below; here only its form counts.
      if (parseSliceRef(value)) continue;
      errors.push(`"${value}" is not a slice reference; use "slice", "slice.measure" or "slice.measure[row]"`);
    }
  }
  if (block.kind === 'insight') {
    const condition = block.condition ? parseCondition(block.condition) : null;
    // A condition that doesn't parse yields no references in blockSliceRefs, so this is the one
    // message about it.
    if (condition && !condition.ok) errors.push(condition.error);
    for (const id of block.evidence) {
      // Evidence may name a block or a slice. The ids cover the whole dashboard, so a later block
      // will do.
      if (blockIds.has(id) || ownEntry(slices, id)) continue;
      errors.push(`evidence "${id}" is neither a block id nor a slice`);
    }
  }
  errors.push(...blockSliceRefs(block).flatMap((ref) => refErrors(ref, slices)));
  if (block.kind === 'chart') errors.push(...chartErrors(block.chart, slices));
  if (block.kind === 'table' && !ownEntry(slices, block.slice)) errors.push(undefinedSlice(block.slice));
  return errors;
}

const undefinedSlice = (name: string) => `slice "${name}" is not defined in slices`;

function refErrors({ slice: name, column, text }: SliceRef, slices: Slices): readonly string[] {
  const slice = ownEntry(slices, name);
  if (!slice) return [`"${text}": ${undefinedSlice(name)}`];
  const { groups, measures } = sliceOutputIds(slice);
  // Without a column the measure must be clear by itself: {{total}} works when total has one
  // measure, while a slice with four is refused and a column asked for.
  if (column === undefined) {
    if (measures.length === 1) return [];
    return [`"${text}": slice "${name}" has ${measures.length} measures; name one as {{${name}.<measure>}}`];
  }
  // A named column may be a group as well as a measure.
  const outputs = [...groups, ...measures];
  if (outputs.includes(column)) return [];
  return [`"${text}": slice "${name}" has no column "${column}"; use one of: ${outputs.join(', ')}`];
}

function chartErrors({ type, enc, slice: name }: ChartV2, slices: Slices): readonly string[] {
  const slice = ownEntry(slices, name);
  // Without the slice there are no outputs to compare with, so the remaining checks are left out.
  if (!slice) return [undefinedSlice(name)];
  const { groups, measures } = sliceOutputIds(slice);
  const outputs = [...groups, ...measures];
  const errors = [enc.x, enc.color, enc.value, enc.target, enc.size, enc.order, ...seriesOf(enc)]
    .filter((id) => id !== undefined && !outputs.includes(id))
    .map((id) => `${ENC_REFERS_TO} "${id}", which slice "${name}" does not output; use one of: ${outputs.join(', ')}`);
  if (type === 'streamgraph' || type === 'sunburst') errors.push(...additiveMeasureErrors(type, enc, slice));
  if (type === 'correlogram') errors.push(...correlogramErrors(enc, slice, name));
  return errors;
}

/**
 * One series may be written as plain text; a missing y gives no series.
 */
const seriesOf = ({ y = [] }: EncodingV2) => (typeof y === 'string' ? [y] : y);

function correlogramErrors(enc: EncodingV2, slice: Slice, name: string): readonly string[] {
  const errors: string[] = [];
  if (!slice.correlation) {
    errors.push(
      `correlogram draws a correlation slice, the server counts it; slice "${name}" has no "correlation": { "correlation": { "columns": [...] } }`,
    );
  }
  // Compared as written: a y of ["y"] is refused too, although seriesOf would read it as the same
  // series.
  if (enc.x !== 'x' || enc.y !== 'y' || enc.value !== 'rho') {
    errors.push('correlogram enc is x "x", y "y", value "rho"');
  }
  return errors;
}

/** These charts pile values up, which says nothing unless the values add up. */
function additiveMeasureErrors(type: string, enc: EncodingV2, slice: Slice): readonly string[] {
  // Without group_by no group is looked for, so the x and y that a correlation slice outputs
  // aren't called groups here.
  const groups = slice.group_by.length > 0 ? sliceOutputIds(slice).groups : [];
  return [...seriesOf(enc), ...(enc.value === undefined ? [] : [enc.value])].flatMap((id) => {
    const refused = (what: string, instead = 'a sum, a count or a share of them') => [
      `"${id}" is ${what} and its values do not add up in a ${type}; use ${instead}`,
    ];
    const measure = slice.measures.find((candidate) => candidate.id === id);
    // An id that is neither a measure nor a group gets no message here, as chartErrors has already
    // told it.
    if (!measure) return groups.includes(id) ? refused('a group of the slice') : [];
    if (addsUp(measure)) return [];
    // A sum of percentages is still a sum, so it gets its own advice: take a share of a sum.
    // Another measure, such as an average, is named by its agg.
    return isSum(measure) ? refused('a sum of percentages', 'a share of a sum') : refused(measure.agg);
  });
}

/*
 * Answers two questions about a name in a dashboard. sliceTarget uses the spec alone and finds
 * which slice a block or slice name leads to, with a title for it. resolveSliceRef uses the
 * computed results and finds the cell that a parsed reference names. Both report failure as a
 * value with a message instead of throwing.
 */
import { ownEntry } from '../../contract/json-object.ts';
import { type ArtifactSpecV2, type BlockV2, datasetTitle } from '../version-2/spec-v2.ts';
import { sliceCaption } from './describe-slice.ts';
import { parseSliceRef, type SliceRef } from './slice-references.ts';
import type { Cell, ResultColumn, SliceResult, SliceResults } from './slice-results.ts';

type SliceTarget =
  | { readonly ok: true; readonly slice: string; readonly title: string }
  | { readonly ok: false; readonly message: string };

/** The slice behind a name, which is a block's or a slice's own. */
export function sliceTarget(spec: ArtifactSpecV2, name: string): SliceTarget {
  const { blocks, slices } = spec;
  // Blocks are looked up first, so a block hides a slice of the same name.
  const block = blocks.find(({ id }) => id === name);
  if (block) {
    const target = drawnFrom(block);
    // A block that isn't drawn from a slice ends the search; a slice with its name isn't tried
    // instead.
    return target ? { ok: true, ...target } : { ok: false, message: `block "${name}" is not drawn from a slice` };
  }
  // Reads own entries only, so a name like toString doesn't find an inherited property.
  const slice = ownEntry(slices, name);
  if (!slice) return { ok: false, message: `"${name}" is neither a block nor a slice of this version` };
  return { ok: true, slice: name, title: sliceCaption(slice, datasetTitle(spec, slice.dataset)) };
}

function drawnFrom(block: BlockV2): { readonly slice: string; readonly title: string } | null {
  if (block.kind === 'chart') return { slice: block.chart.slice, title: block.chart.title };
  if (block.kind === 'table') return { slice: block.slice, title: block.title };
  // The value of a number block may be plain text such as «5»; that parses to null and leads to no
  // slice.
  const ref = block.kind === 'number' && parseSliceRef(block.value);
  return ref ? { slice: ref.slice, title: block.title } : null;
}

type SliceValue =
  | {
      readonly ok: true;
      readonly value: Cell;
      readonly column: ResultColumn;
      readonly result: SliceResult;
      /** The row in which it stands. */
      readonly cells: readonly Cell[];
    }
  | { readonly ok: false; readonly error: string };

/** The value that a reference names, among what the server has computed. */
export function resolveSliceRef(
  { slice: name, column, row, text }: SliceRef,
  slices: SliceResults['slices'],
): SliceValue {
  // Typed as const so that ok stays the literal false, which lets callers tell the two results
  // apart.
  const failed = (error: string) => ({ ok: false, error }) as const;
  const result = ownEntry(slices, name);
  if (!result) return failed(`slice "${name}" has no result`);
  const { columns, rows } = result;
  // Without a column the reference means the measure of the slice; a group is found only by its
  // id.
  const named = columns.filter(({ id, role }) => (column === undefined ? role === 'measure' : id === column));
  const [found] = named;
  // Leaving the column out works just when there is one measure. With two, picking the first would
  // show a number the author may not have meant.
  if (!found || (column === undefined && named.length > 1)) {
    return failed(`"${text}": no such column in slice "${name}"`);
  }
  // An index may be left out only if there is nothing to choose from. No rows at all fail here as
  // well.
  if (row === undefined && rows.length !== 1) {
    return failed(
      `"${text}": slice "${name}" returned ${rows.length} rows, a single value needs exactly one; add a row index like {{${text}[0]}} or narrow the slice`,
    );
  }
  // at counts negative rows from the end: of three rows, -1 is the third and -4 is none. Without
  // an index there is exactly one row by now, so row is defined whenever the message below needs
  // it.
  const cells = rows.at(row ?? 0);
  if (!cells) return failed(`"${text}": slice "${name}" has no row ${row}`);
  // The cell stands at the column's place among all columns, not among the filtered ones. A row
  // shorter than the columns gives null, which counts as an empty value and not as an error.
  return { ok: true, value: cells[columns.indexOf(found)] ?? null, column: found, result, cells };
}

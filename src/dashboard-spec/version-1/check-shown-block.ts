/*
 * Checks one block of a dashboard, repairs what it can and words the rest as errors for the
 * author. The content comes first, by kind: tables get their amounts converted, charts go through
 * their rules. Texts and references are then checked on the repaired block, not on the given one.
 * Nothing here throws or stops at the first error; the lists are joined in that order.
 */
import { applyChartRules } from '../charts/chart-rules.ts';
import { blockProvenance, blockValueRefs, textsOf, valuePlaceholders } from '../shown/shown-references.ts';
import type { ShownBlock } from '../shown/shown-spec.ts';
import { withNumericAmounts } from '../tables/table-amounts.ts';
import { checkTable } from '../tables/table-shape.ts';

/** The ids that a block can name; absent where their list couldn't be read. */
interface KnownIds {
  /**
   * Required, unlike the three lists below, which may be undefined.
   */
  readonly blocks: ReadonlySet<string>;
  readonly datasets: ReadonlySet<string> | undefined;
  readonly metrics: ReadonlySet<string> | undefined;
  readonly values: ReadonlySet<string> | undefined;
}

/**
 * Each flag silences one group of errors when false: texts in number columns, and braces that name
 * no value. Shape and reference errors are told either way.
 */
interface Strictness {
  readonly strictAmounts: boolean;
  readonly strictText: boolean;
}

interface CheckedBlock {
  readonly block: ShownBlock;
  readonly repaired: readonly string[];
  readonly errors: readonly string[];
}

const CORRELOGRAM_INLINE =
  'correlogram is drawn from a slice the server counts, an inline table cannot hold it: spec v2 with { "correlation": { "columns": [...] } }';

/** Mends what a block shows, and tells what its author has to change. */
export function checkBlock(
  given: ShownBlock,
  known: KnownIds,
  { strictAmounts, strictText }: Strictness,
): CheckedBlock {
  const { block, repaired, errors } = checkContent(given, strictAmounts);
  const unreadable = strictText ? textErrors(block) : [];
  return { block, repaired, errors: [...errors, ...unreadable, ...referenceErrors(block, known)] };
}

function checkContent(block: ShownBlock, strictAmounts: boolean): CheckedBlock {
  if (block.kind === 'table') {
    const { table, repaired, errors } = withNumericAmounts(block);
    // The shape is checked after conversion, so a table that was just repaired is judged by its
    // new cells.
    return { block: table, repaired, errors: [...(strictAmounts ? errors : []), ...checkTable(table)] };
  }
  if (block.kind === 'chart') {
    const { chart, repaired, errors } = applyChartRules(block.chart);
    // The type is taken from the chart that the rules returned.
    const inline = chart.type === 'correlogram' ? [CORRELOGRAM_INLINE] : [];
    return { block: { ...block, chart }, repaired, errors: [...errors, ...inline] };
  }
  return { block, repaired: [], errors: [] };
}

function* textErrors(block: ShownBlock): Generator<string> {
  for (const text of textsOf(block)) {
    for (const placeholder of valuePlaceholders(text).unreadable) {
      yield `${placeholder}: only {{value_id}} from values is shown as a number, anything else inside {{…}} the reader would see raw; put the computed number into values and reference it by its id`;
    }
  }
}

function* referenceErrors(block: ShownBlock, { blocks, datasets, metrics, values }: KnownIds): Generator<string> {
  for (const id of blockValueRefs(block)) {
    // Comparing with false matters: where the list is undefined, the call gives undefined and no
    // error is told. A plain negation would report each reference as missing.
    if (values?.has(id) === false) {
      yield `value "${id}" is not defined in values; add it there or remove the reference`;
    }
  }
  if (block.kind === 'insight') {
    for (const id of block.evidence) if (!blocks.has(id)) yield `evidence "${id}" is not a block id`;
  }
  const provenance = blockProvenance(block);
  // Ends the generator, so a block without provenance has no dataset or metrics to check.
  if (!provenance) return;
  if (datasets?.has(provenance.dataset) === false) {
    yield `provenance refers to dataset "${provenance.dataset}" that is not in datasets`;
  }
  for (const id of provenance.metrics) {
    if (metrics?.has(id) === false) yield `provenance refers to metric "${id}" that is not in metrics`;
  }
}

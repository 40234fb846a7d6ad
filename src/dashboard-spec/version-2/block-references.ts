/*
 * Gathers the places where a block names values: its texts, the values of a number and the
 * condition of an insight. Each function builds on the one before, from texts to shown references
 * to every reference.
 */
import { exprRefs, parseCondition } from '../slices/slice-condition.ts';
import { parseSliceRef, type SliceRef, textParts } from '../slices/slice-references.ts';
import type { BlockV2 } from './spec-v2.ts';

/** The texts of a block that may name values. */
export function blockTextsV2(block: BlockV2): readonly string[] {
  // The switch has no default, so a new kind without a case leaves a path without a return, which
  // the type checker reports.
  switch (block.kind) {
    case 'number':
      return [block.title, ...(block.compare ? [block.compare.label] : [])];
    case 'chart':
      return [block.chart.title, ...(block.chart.subtitle === undefined ? [] : [block.chart.subtitle])];
    case 'insight':
      return [block.title, ...(block.body === undefined ? [] : [block.body])];
    case 'note':
      return [block.text];
    case 'section':
    case 'table':
      return [block.title];
  }
}

export const numberValues = ({ value, compare }: Extract<BlockV2, { kind: 'number' }>) =>
  compare ? [value, compare.value] : [value];

/** The values that a block shows. */
export function shownSliceRefs(block: BlockV2): readonly SliceRef[] {
  const inTexts = blockTextsV2(block).flatMap((text) =>
    textParts(text).parts.flatMap((part) => ('ref' in part ? [part.ref] : [])),
  );
  if (block.kind !== 'number') return inTexts;
  // A value that isn't a reference is dropped silently here; blockErrors tells it.
  return [...inTexts, ...numberValues(block).flatMap((value) => parseSliceRef(value) ?? [])];
}

/** Every value that a block names, also in its condition. */
export function blockSliceRefs(block: BlockV2): readonly SliceRef[] {
  const shown = shownSliceRefs(block);
  const condition = block.kind === 'insight' && block.condition ? parseCondition(block.condition) : null;
  // A condition that fails to parse adds nothing; the shown references are still returned.
  return condition?.ok ? [...shown, ...exprRefs(condition.expr)] : shown;
}

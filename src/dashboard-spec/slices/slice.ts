/*
 * Describes a query over one dataset and derives from the parsed result the names that its outputs
 * carry. A slice works in one of two modes, groups with measures or a correlation, and the closing
 * refinement keeps them apart once the single fields have been read. The types are inferred from
 * the schemas, so they describe parsed values, with empty lists already filled in. Code that reads
 * groups goes through groupsOf, which evens out their two spellings; sliceOutputIds builds on it.
 */
import { z } from 'zod';
import { semanticSchema, sliceNameField, textField } from '../spec-fields.ts';
import {
  CORRELATION_OUTPUTS,
  DATE_GRAINS,
  MAX_CORRELATION_COLUMNS,
  MAX_FILTER_VALUES,
  MAX_SLICE_FILTERS,
  MAX_SLICE_GROUPS,
  MAX_SLICE_MEASURES,
  MAX_SLICE_ROWS,
  SLICE_AGGREGATES,
} from '../vocabulary.ts';

const column = textField;
/**
 * Null is not among these, so a condition tests for it with `is_null` or `not_null`.
 */
const scalar = z.union([z.string(), z.number(), z.boolean()]);

/**
 * The operator decides which operand is read: one `value`, a non-empty list of `values`, exactly
 * two for `between`, or none for the null tests.
 */
const conditionSchema = z.discriminatedUnion('op', [
  z.object({ op: z.enum(['eq', 'ne', 'lt', 'lte', 'gt', 'gte', 'contains']), column, value: scalar }),
  z.object({ op: z.enum(['in', 'not_in']), column, values: z.array(scalar).min(1).max(MAX_FILTER_VALUES) }),
  z.object({ op: z.literal('between'), column, values: z.tuple([scalar, scalar]) }),
  z.object({ op: z.enum(['is_null', 'not_null']), column }),
]);
export type SliceCondition = z.infer<typeof conditionSchema>;

/** One of `any` is enough. */
const filterSchema = z.union([
  conditionSchema,
  z.object({ any: z.array(conditionSchema).min(1).max(MAX_SLICE_FILTERS) }),
]);
export type SliceFilter = z.infer<typeof filterSchema>;

const groupSchema = z.union([
  column,
  z.object({
    column,
    grain: z.enum(DATE_GRAINS).optional(),
    as: sliceNameField.optional(),
    title: z.string().optional(),
    semantic: semanticSchema.optional(),
  }),
]);

const measureSchema = z.object({
  id: sliceNameField,
  agg: z.enum(SLICE_AGGREGATES),
  column: column.optional(),
  /** In percent of its total. */
  share: z.boolean().optional(),
  title: z.string().optional(),
  semantic: semanticSchema.optional(),
});

/** What the server computes over one dataset. */
export const sliceSchema = z
  .object({
    dataset: textField,
    filter: z.array(filterSchema).max(MAX_SLICE_FILTERS).default([]),
    group_by: z.array(groupSchema).max(MAX_SLICE_GROUPS).default([]),
    measures: z.array(measureSchema).max(MAX_SLICE_MEASURES).default([]),
    order: z
      .array(z.object({ by: sliceNameField, dir: z.enum(['asc', 'desc']).default('asc') }))
      .max(MAX_SLICE_GROUPS + MAX_SLICE_MEASURES)
      .default([]),
    limit: z.int().min(1).max(MAX_SLICE_ROWS).optional(),
    correlation: z.object({ columns: z.array(column).min(2).max(MAX_CORRELATION_COLUMNS) }).optional(),
  })
  .superRefine(({ group_by: groups, measures, order, limit, correlation }, issues) => {
    const refuse = (message: string) => issues.addIssue({ code: 'custom', message });
    const outputs = groups.length + measures.length;
    if (!correlation && outputs === 0) refuse('a slice needs at least one group_by column or one measure');
    // What follows concerns correlations alone. Refusals add up instead of stopping at the first,
    // so a correlation with both a measure and a limit gets two.
    if (!correlation) return;
    if (outputs > 0) refuse('a correlation slice has no group_by or measures: it outputs x, y, rho and n');
    // `order` defaults to an empty list, so its length is what tells; `limit` has no default and
    // stays undefined when it was left out.
    if (order.length > 0 || limit !== undefined) {
      refuse('a correlation slice has no order or limit: it outputs every pair of its columns');
    }
  });
export type Slice = z.infer<typeof sliceSchema>;

export type SliceMeasure = Slice['measures'][number];
export type SliceGroup = Exclude<Slice['group_by'][number], string>;

/**
 * A bare "region" becomes { column: "region" }, so callers needn't ask which form was written.
 */
export const groupsOf = ({ group_by: groups }: Pick<Slice, 'group_by'>): readonly SliceGroup[] =>
  groups.map((group) => (typeof group === 'string' ? { column: group } : group));

const ADDITIVE_AGGREGATES: ReadonlySet<string> = new Set(['sum', 'count']);
/**
 * Undefined is allowed as a key so that a measure without a semantic can be looked up: it isn't
 * found, and its sum counts as adding up.
 */
const PARTS_OF_WHOLE: ReadonlySet<string | undefined> = new Set(['percent', 'pp']);

/** A count is one, too: those of several groups can be added up. */
export const isSum = ({ agg }: Pick<SliceMeasure, 'agg'>) => ADDITIVE_AGGREGATES.has(agg);

/** Whether the values of a measure mean something when they are added up: a sum of percentages doesn't, a share does. */
export const addsUp = (measure: Pick<SliceMeasure, 'agg' | 'share' | 'semantic'>) =>
  isSum(measure) && (measure.share === true || !PARTS_OF_WHOLE.has(measure.semantic?.t));

export interface SliceOutputs {
  readonly groups: readonly string[];
  readonly measures: readonly string[];
}

/** The names under which blocks reach what a slice gives. */
export function sliceOutputIds(slice: Slice): SliceOutputs {
  // A correlation has to be answered first: the refinement leaves its groups and measures empty,
  // so the code below would give no names. A group is otherwise known by `as`, or by its column
  // when `as` is absent.
  if (slice.correlation) return CORRELATION_OUTPUTS;
  return {
    groups: groupsOf(slice).map(({ column, as = column }) => as),
    measures: slice.measures.map(({ id }) => id),
  };
}

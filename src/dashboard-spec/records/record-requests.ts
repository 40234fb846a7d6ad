import { z } from 'zod';
import { dictionary } from '../../contract/dictionary.ts';
import { cellSchema } from '../slices/slice-results.ts';

const MAX_VERSION = 1_000_000;
const RECORDS_PAGE_MAX = 200;
const RECORDS_MAX_OFFSET = 10_000_000;
export const RECORDS_MAX_POINTS = 100;
const RECORDS_MAX_FILTERS = 50;
const RECORDS_MAX_CATEGORY_VALUES = 1000;
const FILTER_TEXT_MAX = 1000;
const NAME_MAX = 256;
const RECIPE_BLOCK_MAX = 200;

/** One version of a dashboard that the server keeps. */
export const dashboardTargetSchema = z.object({ artifactId: z.string(), version: z.int().min(1).max(MAX_VERSION) });

const name = z.string().min(1).max(NAME_MAX);
const bound = z.number().nullable();
const day = z
  .string()
  .regex(/^\d{4}-\d{2}-\d{2}$/)
  .nullable();

const recordFilterSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('text'), column: name, query: z.string().max(FILTER_TEXT_MAX) }),
  z.object({
    kind: z.literal('category'),
    column: name,
    values: z.array(z.string().max(FILTER_TEXT_MAX)).max(RECORDS_MAX_CATEGORY_VALUES),
  }),
  z.object({ kind: z.literal('number'), column: name, min: bound, max: bound }),
  z.object({ kind: z.literal('date'), column: name, from: day, to: day }),
]);
export type RecordFilter = z.infer<typeof recordFilterSchema>;

/** A row of a chart or table, by its groups' cells. */
const recordPointSchema = dictionary(cellSchema, z.string().max(NAME_MAX));
const recordOrderSchema = z.object({ column: name, direction: z.enum(['asc', 'desc']) });

/** Which records behind a block are wanted, and in which order. */
export const recordsArrangementSchema = z.object({
  block: name,
  /** Without any, the whole block is meant. */
  points: z.array(recordPointSchema).max(RECORDS_MAX_POINTS).default([]),
  where: z.array(recordFilterSchema).max(RECORDS_MAX_FILTERS).default([]),
  order: recordOrderSchema.nullable().default(null),
});
export type RecordsArrangement = z.infer<typeof recordsArrangementSchema>;

/** A page of these records. */
export const recordsQuerySchema = recordsArrangementSchema.extend({
  offset: z.int().min(0).max(RECORDS_MAX_OFFSET).default(0),
  limit: z.int().min(1).max(RECORDS_PAGE_MAX).default(50),
});

export const recordsPageRequestSchema = dashboardTargetSchema
  .extend(recordsQuerySchema.shape)
  .extend({ list: name.optional() });

/** Asks how the numbers of a block were made. */
export const recipeRequestSchema = dashboardTargetSchema.extend({ block: z.string().min(1).max(RECIPE_BLOCK_MAX) });

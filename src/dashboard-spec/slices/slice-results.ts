import { z } from 'zod';
import { dictionary } from '../../contract/dictionary.ts';
import { semanticSchema, sliceNameField } from '../spec-fields.ts';
import { INSIGHT_STATUSES } from '../vocabulary.ts';

export const cellSchema = z.union([z.string(), z.number(), z.null()]);
export type Cell = z.infer<typeof cellSchema>;

const resultColumnSchema = z.object({
  id: z.string(),
  title: z.string(),
  role: z.enum(['group', 'measure']),
  semantic: semanticSchema,
});
export type ResultColumn = z.infer<typeof resultColumnSchema>;

/** Whether the texts of a column are amounts such as «1,5 млн ₽». */
export const amountProfileSchema = z.object({
  /** One that is none, if there is one. */
  bad: z.string().nullable(),
  money: z.boolean(),
  percent: z.boolean(),
  /** Some have a sign or a scale word. */
  marked: z.boolean(),
});

export const sliceResultSchema = z.object({
  dataset: z.object({ id: z.string(), version: z.int() }),
  columns: z.array(resultColumnSchema),
  /** Each row has its cells in the order of the columns. */
  rows: z.array(z.array(cellSchema)),
  truncated: z.boolean(),
  /** By column. */
  amounts: dictionary(amountProfileSchema).optional(),
});
export type SliceResult = z.infer<typeof sliceResultSchema>;

/** What the server has computed for a version. */
export const sliceResultsSchema = z.object({
  slices: dictionary(sliceResultSchema, sliceNameField),
  /** By block. */
  insights: dictionary(z.object({ status: z.enum([...INSIGHT_STATUSES, 'unknown']) })).default({}),
});
export type SliceResults = z.infer<typeof sliceResultsSchema>;

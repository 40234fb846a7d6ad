/*
 * Describes a small table sent within a call: its names, its origin, and rows of plain cells, with
 * limits on columns and rows. The column names are checked most closely.
 */
import { z } from 'zod';
import { closedEnum, textField } from '../spec-fields.ts';
import {
  DATASET_COLUMN_TYPES,
  INLINE_DATASET_MAX_COLUMNS,
  INLINE_DATASET_MAX_ROWS,
  INLINE_DATASET_ORIGINS,
  RECORD_ROW_COLUMN,
  RESERVED_NAMES,
} from '../vocabulary.ts';

/**
 * The row column is compared in lower case, so "File_Row_Number" is refused as well; the reserved
 * names are compared as written.
 */
const isFree = (name: string) =>
  !name.startsWith('_') && name.toLowerCase() !== RECORD_ROW_COLUMN && !RESERVED_NAMES.has(name);

const columnName = textField
  .refine(isFree, {
    // The name is quoted as JSON, so that blanks or control characters in it can be seen.
    error: ({ input }) =>
      `${JSON.stringify(input)} is reserved: a column name cannot start with "_" or be "${RECORD_ROW_COLUMN}"; pick another`,
  })
  .refine((name) => !name.includes('\0'), 'a column name cannot hold a NUL character');

/**
 * Cells are single values; a nested list or object is refused.
 */
const cell = z.union([z.string(), z.number(), z.boolean(), z.null()]);

/** A table that a call brings along, for numbers without a dataset. The server makes one of it. */
export const inlineDatasetSchema = z.object({
  id: textField,
  title: textField,
  origin: closedEnum(INLINE_DATASET_ORIGINS),
  columns: z
    .array(z.object({ name: columnName, type: closedEnum(DATASET_COLUMN_TYPES).optional() }))
    .min(1)
    .max(INLINE_DATASET_MAX_COLUMNS),
  rows: z
    .array(z.array(cell))
    .min(1)
    .max(
      INLINE_DATASET_MAX_ROWS,
      `at most ${INLINE_DATASET_MAX_ROWS} rows in an inline table; aggregate the data first or publish a dataset from the sandbox`,
    ),
  sources: z.array(textField).optional(),
});
export type InlineDataset = z.infer<typeof inlineDatasetSchema>;

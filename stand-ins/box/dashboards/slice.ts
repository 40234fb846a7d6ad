/*
 * Defines what a slice may ask and the arithmetic behind it. Tables of functions hold the filter
 * tests, the aggregates and the date periods, and the schema takes its permitted names from their
 * keys. Parsing fills in defaults and brings filters and groups to one shape, so code that works
 * on a Slice needn't handle the short forms. The parsed slice can then be held against a table's
 * columns, which yields messages instead of throwing.
 */
import { z } from 'zod';
import { jsonObjectSchema } from '../../../src/contract/canonical-json.ts';
import { type Cell, compareCells, type FilledCell, type Table } from './table.ts';

/** Whether a filled cell fits the given values. */
export const TESTS = {
  // Equality is strict, here and in the list tests: the number 5 doesn't equal the text "5", so
  // values must come in the type of the cells.
  eq: (cell, [value]) => cell === value,
  ne: (cell, [value]) => cell !== value,
  // The schema lets a condition come without a value, and null then takes its place in the
  // comparison.
  lt: (cell, [value = null]) => compareCells(cell, value) < 0,
  lte: (cell, [value = null]) => compareCells(cell, value) <= 0,
  gt: (cell, [value = null]) => compareCells(cell, value) > 0,
  gte: (cell, [value = null]) => compareCells(cell, value) >= 0,
  contains: (cell, [value]) => String(cell).toLowerCase().includes(String(value).toLowerCase()),
  in: (cell, values) => values.includes(cell),
  not_in: (cell, values) => !values.includes(cell),
  between: (cell, [from = null, to = null]) => compareCells(cell, from) >= 0 && compareCells(cell, to) <= 0,
  // Filled cells are never null, so both answers are constant; empty cells have to be told apart
  // before a test is called.
  is_null: () => false,
  not_null: () => true,
} satisfies Record<string, (cell: FilledCell, values: readonly FilledCell[]) => boolean>;

/** What the filled cells of a group come to. */
export const AGGREGATES = {
  // A group without filled cells sums to null rather than 0, while its count is 0.
  sum: (cells) => (cells.length > 0 ? sumOf(cells) : null),
  count: (cells) => cells.length,
  count_distinct: (cells) => new Set(cells).size,
  avg: (cells) => (cells.length > 0 ? sumOf(cells) / cells.length : null),
  min: (cells) => quantile(cells, 0),
  max: (cells) => quantile(cells, 1),
  median: (cells) => quantile(cells, 0.5),
  p25: (cells) => quantile(cells, 0.25),
  p75: (cells) => quantile(cells, 0.75),
} satisfies Record<string, (cells: readonly FilledCell[]) => Cell>;

/** The first day of the period that a day belongs to. */
export const PERIODS = {
  day: (day) => day,
  week: (day) => {
    const date = new Date(day);
    // Counts back to Monday, with Sunday as the last day of the week: for Sunday 2024-05-05, (0 +
    // 6) % 7 is 6, which gives 2024-04-29. UTC throughout keeps the local time zone from shifting
    // the day.
    date.setUTCDate(date.getUTCDate() - ((date.getUTCDay() + 6) % 7));
    return date.toISOString().slice(0, 10);
  },
  month: (day) => `${day.slice(0, 7)}-01`,
  quarter: (day) => {
    // August: floor((8 - 1) / 3) is 2, and 2 * 3 + 1 gives July, the quarter's first month.
    const month = Math.floor((Number(day.slice(5, 7)) - 1) / 3) * 3 + 1;
    return `${day.slice(0, 4)}-${String(month).padStart(2, '0')}-01`;
  },
  year: (day) => `${day.slice(0, 4)}-01-01`,
} satisfies Record<string, (day: string) => string>;

// Sums of decimal fractions would otherwise end in digits that nobody has written.
const sumOf = (cells: readonly FilledCell[]) =>
  Number(cells.reduce<number>((sum, cell) => sum + Number(cell), 0).toPrecision(15));

/** Between two numbers, what lies in proportion between them. */
function quantile(cells: readonly FilledCell[], part: number): Cell {
  const sorted = cells.toSorted(compareCells);
  // For 10, 20, 30, 40 and part 0.25 the place is 0.75, so the result is 10 + (20 - 10) * 0.75 =
  // 17.5. With no cells both neighbours are missing and the result is null.
  const place = part * (sorted.length - 1);
  const [below = null, above = null] = [sorted[Math.floor(place)], sorted[Math.ceil(place)]];
  // Texts have nothing in between, so the lower neighbour is taken: the median of "a" and "b" is
  // "a".
  if (typeof below !== 'number' || typeof above !== 'number') return below;
  return below + (above - below) * (place - Math.floor(place));
}

const keyOf = <Key extends string>(table: Readonly<Record<Key, unknown>>) => z.enum(Object.keys(table) as [Key]);

/**
 * Booleans become the texts "true" and "false", so conditions carry only strings and numbers.
 */
const scalar = z.union([z.string(), z.number(), z.boolean().transform(String)]);
const conditionSchema = z.object({
  column: z.string(),
  op: keyOf(TESTS),
  value: scalar.optional(),
  values: z.array(scalar).optional(),
});
const outputFields = { title: z.string().optional(), semantic: jsonObjectSchema.optional() };

/** A question to one dataset, as a dashboard asks it. */
export const sliceSchema = z.object({
  dataset: z.string(),
  /** All of them hold, and of each at least one alternative. */
  filter: z
    .array(
      z.union([
        z.object({ any: z.array(conditionSchema).min(1) }),
        conditionSchema.transform((condition) => ({ any: [condition] })),
      ]),
    )
    .default([]),
  group_by: z
    .array(
      z.preprocess(
        (group) => (typeof group === 'string' ? { column: group } : group),
        z.object({ column: z.string(), grain: keyOf(PERIODS).optional(), as: z.string().optional(), ...outputFields }),
      ),
    )
    .default([]),
  measures: z
    .array(
      z.object({
        id: z.string(),
        agg: keyOf(AGGREGATES),
        column: z.string().optional(),
        /** Given as a percentage of the whole. */
        share: z.boolean().optional(),
        ...outputFields,
      }),
    )
    .default([]),
  order: z.array(z.object({ by: z.string(), dir: z.enum(['asc', 'desc']).default('asc') })).default([]),
  limit: z.int().min(1).optional(),
  correlation: z.object({ columns: z.array(z.string()) }).optional(),
});
/**
 * The type after parsing: lists are present even when left out of the input, and each filter is an
 * object with "any".
 */
export type Slice = z.output<typeof sliceSchema>;
export type SliceGroup = Slice['group_by'][number];
export type SliceMeasure = Slice['measures'][number];

export const groupId = ({ as, column }: SliceGroup) => as ?? column;

const DATES = ['date', 'timestamp'];
const NUMBERS = ['integer', 'number'];
const OF_NUMBERS: ReadonlySet<string> = new Set(['sum', 'avg']);

/** Why the table's columns can't answer the slice. */
export function columnMisfits({ filter, group_by, measures, correlation }: Slice, { columns }: Table): string[] {
  // Types that are false or undefined ask only that the column exists. Measures without a column
  // are left out here.
  const wanted: { column: string; types?: readonly string[] | false | undefined }[] = [
    ...filter.flatMap(({ any }) => any),
    ...group_by.map(({ column, grain }) => ({ column, types: grain && DATES })),
    ...measures.flatMap(({ column, agg }) => (column ? { column, types: OF_NUMBERS.has(agg) && NUMBERS } : [])),
    ...(correlation?.columns ?? []).map((column) => ({ column })),
  ];
  return wanted.flatMap(({ column, types }) => {
    const type = columns.find(({ name }) => name === column)?.type;
    if (!type) return `column "${column}" is not in the dataset`;
    return types && !types.includes(type) ? `column "${column}" is of type ${type}, not ${types.join(' or ')}` : [];
  });
}

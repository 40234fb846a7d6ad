/*
 * Defines, as Zod schemas and constants, the messages exchanged with a spreadsheet driver: request
 * names, capability names, edit operations and the shapes of the answers. An edit request carries
 * a list of operations, each checked by the schema that its `op` selects, and a table gives the
 * capability that each `op` needs. The answers have schemas of their own, which share the rules
 * for cell values and changed places. Operation objects are strict and refuse unknown keys,
 * whereas requests and answers are plain objects, from which Zod drops them.
 */
import { z } from 'zod';

/** What the hub asks of Excel's driver, and what it is answered. Each request names the document's `key`. */

export const SPREADSHEET_OVERVIEW = 'spreadsheet.overview';
export const SPREADSHEET_READ = 'spreadsheet.read';
export const SPREADSHEET_ERRORS = 'spreadsheet.errors';
export const SPREADSHEET_EDIT = 'document.edit';
export const SPREADSHEET_UNDO = 'spreadsheet.undo';
export const SPREADSHEET_GO_TO = 'spreadsheet.go_to';

/** What a driver declares that it can do. */
export const READS_CELLS = 'read.cells';
export const GOES_TO_CELLS = 'go_to_cell';
export const EDITS_CELLS = 'edit.cells';
export const UNDOES_EDITS = 'edit.undo';

/** `data.title` of the error while the person types in a cell. */
export const CELL_EDITING = 'cell_editing';

export const MAX_SPREADSHEET_OPERATIONS = 50;
export const MAX_WRITE_CELLS = 20_000;
/**
 * Excel's own limit for the text of one cell. Through `cellValue` it holds for answers as well as
 * for writes, so one longer text fails the whole answer.
 */
const MAX_CELL_TEXT = 32_767;
export const MAX_LABEL = 200;
const MAX_NAME = 300;
const MAX_ADDRESS = 64;
/**
 * Excel's own limit for the name of a sheet. It bounds the names that `add_sheet` and `pivot`
 * give; a `sheet` that an operation refers to is checked by the looser `name`.
 */
const MAX_SHEET_NAME = 31;
const MAX_FORMULA = 1024;
const MAX_CRITERIA = 255;
/** Of a receipt: the places that the model is told one by one. */
export const MAX_TOLD_CELLS = 200;

/**
 * Text for building patterns, not a pattern itself, hence the doubled backslashes. Letters and
 * digits may each follow a `$`, so `$B$2` fits as well as `B2`. It checks the form, not whether a
 * sheet has such a cell.
 */
const CELL = '\\$?[A-Z]{1,3}\\$?\\d{1,7}';
const name = z.string().min(1).max(MAX_NAME);
/**
 * The anchors make the pattern cover the whole string, so `B2:D10` and `Sheet1!B2` are refused.
 * Lower case passes and is kept as written.
 */
const at = z
  .string()
  .max(MAX_ADDRESS)
  .regex(new RegExp(`^${CELL}$`, 'i'), 'must be a cell such as B2');
/**
 * The second half is optional, so a single cell counts as a range. Each half needs digits, so
 * whole columns such as `B:D` are refused. The order of the corners isn't checked: `D10:B2`
 * passes.
 */
const range = z
  .string()
  .max(MAX_ADDRESS)
  .regex(new RegExp(`^${CELL}(?::${CELL})?$`, 'i'), 'must be a cell or a range such as B2:D10');
const column = z.string().regex(/^[A-Z]{1,3}$/i, 'must be the letters of a column');
const color = z.string().regex(/^#[\dA-Fa-f]{6}$/, 'must be a colour such as #FFC7CE');
const flag = z.boolean().optional();
/**
 * Spread into the operations that act on an area. The sheet is a field of its own because `range`
 * leaves no room for a sheet prefix.
 */
const place = { sheet: name, range };
/**
 * Nothing is converted: the number 5 and the text "5" both pass and stay different. Written rows
 * and values read back share this rule, so a change here affects both directions.
 */
const cellValue = z.union([z.number(), z.string().max(MAX_CELL_TEXT), z.boolean(), z.null()]);
/**
 * `const Name` keeps `op` a literal type, by which the union of operations tells its members
 * apart. The strict object makes a misspelt field fail instead of vanishing unnoticed.
 */
const operation = <const Name extends string, Shape extends z.ZodRawShape>(op: Name, shape: Shape) =>
  z.strictObject({ op: z.literal(op), ...shape });

/**
 * Counts the fields that hold something. Absent and null both count as nothing, while `false`, 0
 * and an empty string count: `{ bold: false }` gives 1 for the format fields.
 */
const given = (value: object, fields: readonly string[]) =>
  fields.filter((field) => (Reflect.get(value, field) ?? null) !== null).length;
/**
 * Builds a test for `refine`. For `criteria` and `values`, neither gives 0 and both give 2, and
 * either count is refused.
 */
const exactlyOne =
  (...fields: string[]) =>
  (value: object) =>
    given(value, fields) === 1;
const atLeastOne =
  (...fields: string[]) =>
  (value: object) =>
    given(value, fields) > 0;

/**
 * Has to match the optional fields of `format`: with a field missing here, a request that names
 * only that field would be refused. The error message is built from the same list.
 */
const FORMATS = ['numberFormat', 'bold', 'italic', 'fontColor', 'fillColor', 'align'];
const names = z.array(name).max(32);
/**
 * Sets no minimum. `pivot` asks for at least one value by a refinement of its own, while
 * `pivot_edit` accepts an empty list, which `given` counts as named.
 */
const pivotValues = z
  .array(z.strictObject({ field: name, summary: z.enum(['sum', 'count', 'average', 'max', 'min']) }))
  .max(32);
/**
 * `sheet` and `pivot` only say which table is meant, so they aren't listed, and an edit that names
 * nothing else is refused.
 */
const PIVOT_LISTS = ['rows', 'columns', 'filters', 'values'];

/** The operations of a batch, in the order in which the model is told of them. */
export const spreadsheetOperationSchemas = [
  operation('write', { sheet: name, at, rows: z.array(z.array(cellValue).min(1)).min(1) }),
  operation('clear', place),
  operation('format', {
    ...place,
    numberFormat: z.string().max(255).optional(),
    bold: flag,
    italic: flag,
    fontColor: color.optional(),
    fillColor: color.optional(),
    align: z.enum(['left', 'center', 'right']).optional(),
  }).refine(atLeastOne(...FORMATS), { error: `name at least one of ${FORMATS.join(', ')}` }),
  operation('add_sheet', { name: z.string().min(1).max(MAX_SHEET_NAME) }),
  operation('sort', {
    ...place,
    keys: z
      .array(z.strictObject({ column, descending: flag }))
      .min(1)
      .max(3),
    hasHeader: flag,
  }),
  operation('filter', {
    ...place,
    column,
    criteria: z.string().min(1).max(MAX_CRITERIA).optional(),
    values: z.array(z.string()).min(1).max(1000).optional(),
  }).refine(exactlyOne('criteria', 'values'), { error: 'name exactly one of criteria, values' }),
  operation('conditional_format', {
    ...place,
    rule: z.enum(['cell_value', 'formula', 'color_scale', 'data_bar']),
    operator: z.enum(['greater', 'less', 'equal', 'not_equal', 'between']).optional(),
    value: z.string().max(MAX_FORMULA).optional(),
    value2: z.string().max(MAX_FORMULA).optional(),
    fillColor: color.optional(),
    fontColor: color.optional(),
    bold: flag,
    italic: flag,
  })
    .refine(({ rule, value }) => rule !== 'formula' || value !== undefined, { error: 'a formula rule needs value' })
    .refine(({ rule, operator, value }) => rule !== 'cell_value' || (operator && value !== undefined), {
      error: 'a cell_value rule needs operator and value',
    })
    .refine(({ operator, value2 }) => operator !== 'between' || value2 !== undefined, {
      error: 'between needs value2',
    }),
  operation('dropdown', {
    ...place,
    items: z.array(name).min(1).max(100).optional(),
    source: z.string().min(1).max(MAX_FORMULA).optional(),
  }).refine(exactlyOne('items', 'source'), { error: 'name exactly one of items, source' }),
  operation('chart', {
    ...place,
    type: z.enum(['column', 'bar', 'line', 'pie', 'scatter', 'area']),
    title: name.optional(),
    at: at.optional(),
  }),
  operation('pivot', {
    ...place,
    name: z.string().min(1).max(MAX_SHEET_NAME),
    rows: names.optional(),
    columns: names.optional(),
    filters: names.optional(),
    values: pivotValues,
  }).refine(({ values }) => values.length > 0, { error: 'name at least one of values' }),
  operation('pivot_edit', {
    sheet: name,
    pivot: name,
    rows: names.optional(),
    columns: names.optional(),
    filters: names.optional(),
    values: pivotValues.optional(),
  }).refine(atLeastOne(...PIVOT_LISTS), { error: `name at least one of ${PIVOT_LISTS.join(', ')}` }),
] as const;

/**
 * Zod picks the member by `op`, so the errors concern that operation alone and not every shape
 * that failed to match.
 */
export const spreadsheetOperationSchema = z.discriminatedUnion('op', spreadsheetOperationSchemas);
export type SpreadsheetOperation = z.infer<typeof spreadsheetOperationSchema>;

/** What a driver must declare for each operation. */
export const NEEDED_FOR_OPERATION: Readonly<Record<SpreadsheetOperation['op'], string>> = {
  write: EDITS_CELLS,
  clear: EDITS_CELLS,
  format: EDITS_CELLS,
  add_sheet: EDITS_CELLS,
  sort: 'edit.sort',
  filter: 'edit.filter',
  conditional_format: 'edit.conditional_format',
  dropdown: 'edit.dropdown',
  chart: 'edit.chart',
  pivot: 'edit.pivot',
  pivot_edit: 'edit.pivot',
};

const documentKey = z.object({ key: z.string() });

/**
 * Keyed by request name, so the name of a request finds its schema. Outside the edit operations,
 * sheets and ranges are plain strings here, with no check of their form.
 */
export const spreadsheetRequestSchemas = {
  [SPREADSHEET_OVERVIEW]: documentKey,
  [SPREADSHEET_READ]: documentKey.extend({
    sheet: z.string(),
    range: z.string().optional(),
    from: z.string().optional(),
    maxChars: z.int().min(1),
  }),
  [SPREADSHEET_ERRORS]: documentKey.extend({ sheet: z.string().optional(), maxChars: z.int().min(1) }),
  [SPREADSHEET_EDIT]: documentKey.extend({
    undoLabel: z.string(),
    operations: z.array(spreadsheetOperationSchema),
    /** The person has agreed to what the batch replaces. */
    confirmed: z.boolean(),
  }),
  [SPREADSHEET_UNDO]: documentKey,
  /** Whoever clicked has gone on after `expiresAt`, in milliseconds since 1970. */
  [SPREADSHEET_GO_TO]: documentKey.extend({ sheet: z.string(), range: z.string(), expiresAt: z.number() }),
};

/**
 * Looser than the addresses in operations: longer, and without a pattern, so an answer may
 * describe several areas at once, such as `A1:B2,D4`.
 */
const address = z.string().max(4096);

/**
 * More than 1000 sheets fail the parse; the list isn't cut. `undo` may be null or absent, so
 * readers have to handle both.
 */
export const overviewSchema = z.object({
  sheets: z.array(z.object({ name: z.string(), visible: z.boolean(), used: address.nullable() })).max(1000),
  truncated: z.boolean(),
  activeSheet: z.string().nullable(),
  selection: z.object({ sheet: z.string(), range: address }).nullable(),
  undo: z
    .object({ label: z.string().max(MAX_LABEL), batches: z.number() })
    .nullable()
    .optional(),
});

/** `v` is what formulas calculate with, `t` what the person sees. */
const cellSchema = z.object({
  a: z.string(),
  v: cellValue,
  f: z.string().optional(),
  t: z.string().optional(),
  cut: z.boolean().optional(),
});
export type ReadCell = z.infer<typeof cellSchema>;

export const readCellsSchema = z.object({
  sheet: z.string(),
  used: address.nullable(),
  area: address.nullable(),
  cells: z.array(cellSchema),
  complete: z.boolean(),
  next: address.nullable(),
});

/**
 * Each cell names its sheet, since a request without `sheet` isn't tied to one. An answer without
 * `skipped` parses to an empty list, which spares readers a check.
 */
export const errorsSchema = z.object({
  cells: z.array(cellSchema.extend({ sheet: z.string() })),
  complete: z.boolean(),
  skipped: z.array(z.string()).default([]),
});

const changedPlaces = z.array(z.object({ sheet: z.string(), range: address.nullable() }));
/**
 * Common part of two lists in the edit receipt: `changes`, which adds the formula, and `cells`.
 */
const toldChange = z.object({ sheet: z.string(), a: z.string(), was: cellValue, now: cellValue });

/**
 * One shape serves all four statuses. Only `status`, `applied` and `failed` have to be present,
 * and no rule ties the optional fields to a status. A list of more than 200 told cells is refused,
 * so the driver has to cut it before answering.
 */
export const spreadsheetReceiptSchema = z.object({
  status: z.enum(['applied', 'needs_confirmation', 'rolled_back', 'rollback_failed']),
  applied: z.number(),
  failed: z
    .object({ index: z.number().nullable(), code: z.string().max(64), message: z.string().max(1000) })
    .nullable(),
  batchId: z.string().max(64).optional(),
  label: z.string().optional(),
  changed: changedPlaces.optional(),
  /** What has changed by calculation, too. */
  changes: z
    .array(toldChange.extend({ formula: z.string().optional() }))
    .max(MAX_TOLD_CELLS)
    .optional(),
  droppedOldest: z.boolean().optional(),
  /** How many filled cells the batch would replace. */
  overwrites: z.number().optional(),
  /** What undo would not bring back. */
  noUndo: z.array(z.string().max(1000)).optional(),
  /** What the batch would replace. */
  cells: z.array(toldChange).max(MAX_TOLD_CELLS).optional(),
  notRestored: z.array(z.string().max(364)).optional(),
});
export type SpreadsheetReceipt = z.infer<typeof spreadsheetReceiptSchema>;

/**
 * Only `status` is required. Its `cells` give places without values, unlike those of the edit
 * receipt.
 */
export const undoReceiptSchema = z.object({
  status: z.enum(['undone', 'partly_undone', 'conflict', 'nothing']),
  label: z.string().optional(),
  changed: changedPlaces.optional(),
  notRestored: z.array(z.string()).optional(),
  remaining: z.number().optional(),
  count: z.number().optional(),
  cells: z
    .array(z.object({ sheet: z.string(), a: z.string() }))
    .max(MAX_TOLD_CELLS)
    .optional(),
});

/*
 * Defines the messages exchanged with PowerPoint's driver: method names, declared abilities, and
 * the schemas of requests and answers. Small shared shapes for addresses, boxes and text looks are
 * combined into strict operations, told apart by op. Those open to the model form one list;
 * add_picture joins them only in the union that an edit request carries.
 * presentationRequestSchemas maps each method name to the schema of its request.
 */
import { z } from 'zod';

/** What the hub asks of PowerPoint's driver, and what it is answered. Each request names the document's `key`. */

export const PRESENTATION_SELECTION = 'presentation.selection';
/**
 * Has the same text as READS_PRESENTATIONS, but names a method, not an ability.
 */
export const PRESENTATION_READ = 'presentation.read';
export const PRESENTATION_TEMPLATE = 'presentation.template';
export const PRESENTATION_IMAGE = 'presentation.slide_image';
export const PRESENTATION_EDIT = 'presentation.edit';

/** What a driver declares that it can do. */
export const READS_PRESENTATIONS = 'presentation.read';
/**
 * Differs from the method's name, presentation.slide_image, so an ability can't be worked out from
 * the method that needs it.
 */
export const DRAWS_SLIDES = 'presentation.image';
export const EDITS_PRESENTATIONS = 'presentation.edit';

/**
 * The request schema below sets no maximum on operations, so whoever uses this limit has to apply
 * it.
 */
export const MAX_PRESENTATION_OPERATIONS = 30;
/**
 * Bounds one text, such as a single table cell, not the sum over a batch.
 */
const MAX_TEXT = 20_000;
/**
 * Together with the column limit, a table has at most 100 × 30 = 3,000 cells.
 */
const MAX_ROWS = 100;
const MAX_COLUMNS = 30;
const MAX_CATEGORIES = 200;
const MAX_SERIES = 20;
const MAX_TEXT_SIZE = 400;

/**
 * One list feeds both the schema's enum and the ThemeColor type, so the two can't drift apart.
 * Operations name a colour by its place in the theme; a literal such as #ff0000 is refused.
 */
export const THEME_COLORS = [
  'dark1',
  'light1',
  'dark2',
  'light2',
  'accent1',
  'accent2',
  'accent3',
  'accent4',
  'accent5',
  'accent6',
  'hyperlink',
  'followed_hyperlink',
] as const;
export type ThemeColor = (typeof THEME_COLORS)[number];

export const SHAPE_KINDS = [
  'rectangle',
  'rounded_rectangle',
  'oval',
  'diamond',
  'parallelogram',
  'right_arrow',
  'chevron',
] as const;
export type ShapeKind = (typeof SHAPE_KINDS)[number];

export const CHART_TYPES = [
  'column',
  'column_stacked',
  'bar',
  'bar_stacked',
  'line',
  'line_markers',
  'pie',
  'doughnut',
  'area',
  'scatter',
] as const;
export type ChartType = (typeof CHART_TYPES)[number];

/**
 * Serves ids, positions, table rows and columns, and sizes alike: whole numbers counted from 1, so
 * 0 is refused.
 */
const address = z.int().min(1);
const text = z.string().max(MAX_TEXT);
/** In points, from the slide's top left corner. */
const measure = z.number();
/**
 * A size must be above zero, while an offset may be negative: left: -10 passes, width: 0 doesn't.
 */
const extent = z.number().positive();
const color = z.enum(THEME_COLORS);
/**
 * Spread into an operation, this makes all four members required; place_shape lists them itself
 * because there each is optional.
 */
const box = { left: measure, top: measure, width: extent, height: extent };
const look = {
  bold: z.boolean().optional(),
  size: z.number().min(1).max(MAX_TEXT_SIZE).optional(),
  color: color.optional(),
};
const onSlide = { slideId: address };
const onShape = { ...onSlide, shapeId: address };
/**
 * The const type parameter keeps the name a literal type, so the inferred union can be narrowed by
 * op. Being strict, the object refuses a misspelt member instead of silently dropping it. The
 * shape is spread after op, so it must not hold an op of its own.
 */
const operation = <const Name extends string, Shape extends z.ZodRawShape>(name: Name, shape: Shape) =>
  z.strictObject({ op: z.literal(name), ...shape });

/** The operations that the model may send in a batch. */
export const presentationOperationSchemas = [
  operation('add_slide', { layout: text, master: text.optional(), position: address.optional() }),
  operation('delete_slide', onSlide),
  operation('move_slide', { ...onSlide, position: address }),
  operation('set_text', { ...onShape, text, ...look }),
  operation('replace_text', { ...onShape, expected: text.min(1), replacement: text }),
  operation('set_notes', { ...onSlide, text }),
  operation('add_text_box', { ...onSlide, ...box, text, ...look }),
  operation('add_shape', {
    ...onSlide,
    kind: z.enum(SHAPE_KINDS),
    ...box,
    text: text.optional(),
    fill: color.optional(),
    ...look,
  }),
  operation('add_connector', {
    ...onSlide,
    fromShapeId: address,
    toShapeId: address,
    straight: z.boolean().optional(),
    arrow: z.boolean().optional(),
  }),
  operation('place_shape', {
    ...onShape,
    left: measure.optional(),
    top: measure.optional(),
    width: extent.optional(),
    height: extent.optional(),
  }).refine(({ left, top, width, height }) => [left, top, width, height].some((value) => value !== undefined), {
    error: 'name at least one of left, top, width, height',
  }),
  operation('delete_shape', onShape),
  operation('add_table', {
    ...onSlide,
    ...box,
    rows: z.array(z.array(text).min(1).max(MAX_COLUMNS)).min(1).max(MAX_ROWS),
  }),
  operation('set_table_cell', { ...onShape, row: address, column: address, text }),
  operation('add_chart', {
    ...onSlide,
    ...box,
    chartType: z.enum(CHART_TYPES),
    categories: z.array(text).min(1).max(MAX_CATEGORIES),
    series: z
      .array(z.strictObject({ name: text, values: z.array(z.number()).max(MAX_CATEGORIES) }))
      .min(1)
      .max(MAX_SERIES),
    title: text.optional(),
  }),
] as const;

/** Comes from a tool of its own, which checks the file. */
export const addPictureSchema = operation('add_picture', {
  ...onSlide,
  path: z.string().min(1),
  left: measure,
  top: measure,
  width: extent.optional(),
  height: extent.optional(),
  alt: text.optional(),
});

/**
 * An operation added to the list above is accepted here without further change. Each op value must
 * be unique, since it alone decides which schema checks the rest.
 */
export const presentationOperationSchema = z.discriminatedUnion('op', [
  ...presentationOperationSchemas,
  addPictureSchema,
]);
export type PresentationOperation = z.infer<typeof presentationOperationSchema>;

/**
 * Not strict: unknown members of a request are dropped, while those of an operation are refused.
 */
const documentKey = z.object({ key: z.string() });

/**
 * from and to are each optional and aren't compared with one another; an empty operations array
 * also passes.
 */
export const presentationRequestSchemas = {
  [PRESENTATION_SELECTION]: documentKey,
  [PRESENTATION_READ]: documentKey.extend({
    from: address.optional(),
    to: address.optional(),
    maxChars: address,
  }),
  [PRESENTATION_TEMPLATE]: documentKey,
  [PRESENTATION_IMAGE]: documentKey.extend({ slideId: address, maxSide: address }),
  [PRESENTATION_EDIT]: documentKey.extend({ undoLabel: z.string(), operations: z.array(presentationOperationSchema) }),
};

/**
 * The data is bare base64: a "data:" prefix would fail, as a colon isn't in the alphabet.
 */
export const slideImageSchema = z.object({
  mimeType: z.literal('image/png'),
  width: address,
  height: address,
  data: z.base64().min(1),
});

/** What has become of a batch. 'stopped': the operations before the one in `failed` are in the presentation. */
export const presentationReceiptSchema = z.looseObject({
  status: z.string(),
  applied: z.array(z.unknown()),
  oneUndoConfirmed: z.boolean(),
});

import { z } from 'zod';
import { countSchema } from './fields.ts';

/** What the hub asks a driver of Word, and what it answers. Positions count the characters from the document's start. */
export const WORD_SELECTION = 'document.selection';
export const WORD_READ = 'document.read';
export const WORD_EDIT = 'document.edit';

export const READ_STRATEGIES = ['text', 'outline'] as const;
export type ReadStrategy = (typeof READ_STRATEGIES)[number];
/** Ways to look at a document with pending changes. */
export const READ_LAYERS = ['approved', 'revisions', 'comments', 'own'] as const;
export type ReadLayer = (typeof READ_LAYERS)[number];

/** Signs every change and comment of the assistant. */
export const ASSISTANT_AUTHOR = 'ИИ-ассистент';

const MAX_PARAGRAPH_TEXT = 4_000_000;
/** Of a pending change, a comment, and the text that a comment is on. */
export const MAX_REVISION_TEXT = 1000;
const MAX_AUTHOR = 256;
const MAX_COMMENT_ID = 64;
const MAX_KEY = 4096;
export const MAX_RECEIPT_RECORDS = 1000;

const keySchema = z.string().min(1).max(MAX_KEY);
const paragraphTextSchema = z.string().max(MAX_PARAGRAPH_TEXT);
const shortTextSchema = z.string().max(MAX_REVISION_TEXT);
/** False when the editor couldn't show pending deletions, so that they may be missing. */
const viewPinnedSchema = z.boolean().optional();

export const selectionParamsSchema = z.object({ key: keySchema });
export const selectionReplySchema = z.object({
  key: keySchema,
  inMainText: z.boolean(),
  start: countSchema,
  end: countSchema,
  text: paragraphTextSchema,
});
export type SelectionReply = z.infer<typeof selectionReplySchema>;

export const readParamsSchema = z.object({
  key: keySchema,
  strategy: z.enum(READ_STRATEGIES),
  layer: z.enum(READ_LAYERS),
  maxChars: countSchema,
});

const paragraphSchema = z.object({ start: countSchema, text: paragraphTextSchema });

export const readTextReplySchema = z.object({
  paragraphs: z.array(paragraphSchema),
  /** Whether they reach the end of the document. */
  complete: z.boolean(),
  viewPinned: viewPinnedSchema,
});

export const readOwnReplySchema = readTextReplySchema.extend({
  /** `own`: it holds pending changes of the assistant. */
  paragraphs: z.array(paragraphSchema.extend({ own: z.boolean().optional() })),
});
export type ReadOwnReply = z.infer<typeof readOwnReplySchema>;

export const readOutlineReplySchema = z.object({
  headings: z.array(z.object({ level: z.int().min(1).max(9), text: paragraphTextSchema, start: countSchema })),
  truncated: z.boolean().optional(),
  viewPinned: viewPinnedSchema,
});
export type ReadOutlineReply = z.infer<typeof readOutlineReplySchema>;

export const revisionSchema = z.object({
  type: z.enum(['insert', 'delete', 'move_from', 'move_to', 'format', 'other']),
  author: z.string().max(MAX_AUTHOR),
  text: shortTextSchema,
  start: countSchema,
  end: countSchema,
});
export type Revision = z.infer<typeof revisionSchema>;

export const readRevisionsReplySchema = z.object({
  revisions: z.array(revisionSchema),
  truncated: z.boolean().optional(),
  viewPinned: viewPinnedSchema,
});
export type ReadRevisionsReply = z.infer<typeof readRevisionsReplySchema>;

export const readCommentsReplySchema = z.object({
  comments: z.array(
    z.object({
      /** Null on everybody's but the assistant's. */
      id: z.string().max(MAX_COMMENT_ID).nullable(),
      author: z.string().max(MAX_AUTHOR),
      text: shortTextSchema,
      /** The text that it is on. */
      scope: shortTextSchema,
      start: countSchema,
      end: countSchema,
    }),
  ),
  truncated: z.boolean().optional(),
});
export type ReadCommentsReply = z.infer<typeof readCommentsReplySchema>;

export const PARAGRAPH_STYLES = [
  'normal',
  'heading1',
  'heading2',
  'heading3',
  'title',
  'bulletList',
  'numberedList',
  'quote',
] as const;
export type ParagraphStyle = (typeof PARAGRAPH_STYLES)[number];
export const ALIGNMENTS = ['left', 'center', 'right', 'justify'] as const;

/** The measures of a paragraph's look, with the range that the assistant may use. */
export const PARAGRAPH_MEASURES = {
  firstLineIndent: { unit: 'centimetres', min: 0, max: 5 },
  leftIndent: { unit: 'centimetres', min: 0, max: 10 },
  spaceBefore: { unit: 'points', min: 0, max: 100 },
  spaceAfter: { unit: 'points', min: 0, max: 100 },
  lineSpacing: { unit: 'a multiple of single spacing', min: 1, max: 3 },
} as const;
export type ParagraphMeasure = keyof typeof PARAGRAPH_MEASURES;

const measureSchema = (name: ParagraphMeasure) => {
  const { min, max } = PARAGRAPH_MEASURES[name];
  return z.number().min(min).max(max).optional();
};

const paragraphLookSchema = z.object({
  style: z.enum(PARAGRAPH_STYLES).optional(),
  alignment: z.enum(ALIGNMENTS).optional(),
  firstLineIndent: measureSchema('firstLineIndent'),
  leftIndent: measureSchema('leftIndent'),
  spaceBefore: measureSchema('spaceBefore'),
  spaceAfter: measureSchema('spaceAfter'),
  lineSpacing: measureSchema('lineSpacing'),
});
export type ParagraphLook = z.infer<typeof paragraphLookSchema>;

const textLookSchema = z.object({
  bold: z.boolean().optional(),
  italic: z.boolean().optional(),
  underline: z.boolean().optional(),
});
export type TextLook = z.infer<typeof textLookSchema>;

/** The operation's place in the model's request, from 0. */
const indexSchema = countSchema;
/** `paragraph` is its start in the latest reading, `expected` text that stands in it. */
const placeShape = { index: indexSchema, paragraph: countSchema, expected: z.string() };

export const editOperationSchema = z.discriminatedUnion('op', [
  z.object({ op: z.literal('replace_text'), ...placeShape, replacement: z.string() }),
  z.object({
    op: z.literal('insert_paragraph'),
    ...placeShape,
    position: z.enum(['before', 'after']),
    text: z.string(),
    ...paragraphLookSchema.shape,
    ...textLookSchema.shape,
  }),
  z.object({ op: z.literal('add_comment'), ...placeShape, text: z.string() }),
  z.object({ op: z.literal('format_paragraph'), ...placeShape, ...paragraphLookSchema.shape }),
  z.object({ op: z.literal('format_text'), ...placeShape, ...textLookSchema.shape }),
  z.object({ op: z.literal('export_pdf'), index: indexSchema }),
  z.object({ op: z.literal('rewrite_own'), ...placeShape, replacement: z.string() }),
  z.object({ op: z.literal('revoke_own'), ...placeShape }),
]);
export type EditOperation = z.infer<typeof editOperationSchema>;
export type EditOperationName = EditOperation['op'];

/** The operations come in the order in which they are applied: from the document's end to its start. */
export const editParamsSchema = z.object({
  key: keySchema,
  undoLabel: z.string(),
  operations: z.array(editOperationSchema),
});

export const editReceiptSchema = z.object({
  status: z.enum(['applied', 'rolled_back', 'rollback_failed']),
  /** How many operations of the batch are in the document. */
  applied: z.int(),
  revisions: z.array(revisionSchema).max(MAX_RECEIPT_RECORDS),
  failed: z.object({ index: z.int().nullable(), code: z.string().max(64), message: z.string().max(1000) }).nullable(),
  settingsRestored: z.boolean(),
  /** Settings of the person that the editor has kept as the edit needed them. */
  unrestored: z.array(z.string().max(64)).max(32).optional(),
  /** With "rollback_failed": the undo entry was taken back, yet the document differs. */
  undone: z.boolean().optional(),
  comments: z
    .array(z.object({ index: z.int(), id: z.string().min(1).max(MAX_COMMENT_ID) }))
    .max(MAX_RECEIPT_RECORDS)
    .optional(),
  exported: z
    .object({ path: z.string().min(1).max(4096), pendingRevisions: z.int() })
    .nullable()
    .optional(),
});
export type EditReceipt = z.infer<typeof editReceiptSchema>;

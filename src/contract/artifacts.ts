/*
 * Defines what travels between client and server about artifacts: bodies that create or change a
 * dashboard, the views that come back, refusals, and the paths to a version. Small schemas are
 * built into larger ones, from version summary to version view to artifact view, and the types are
 * inferred from them. The two request bodies are strict and refuse unknown keys, while the plain
 * objects drop them. Most limits and code lists are constants that the schemas read, so both
 * change together.
 */
import { z } from 'zod';
import { pathSegment } from './box-requests.ts';
import { jsonObjectSchema, rawJsonSchema } from './canonical-json.ts';
import { dictionary } from './dictionary.ts';
import { countSchema, labelField, msTimestamp, opencodeIdSchema, pageLimit, wholeNumber } from './fields.ts';
import { WIRE_VERSION } from './versions.ts';

export const ARTIFACT_KINDS = ['dashboard'] as const;
export const ARTIFACT_LIST_LIMIT_DEFAULT = 50;
export const ARTIFACT_LIST_LIMIT_MAX = 200;
/**
 * 2147483647, the largest signed 32-bit integer.
 */
export const ARTIFACT_VERSION_MAX = 2 ** 31 - 1;
/**
 * 524288, compared with the string's `length`, so it counts UTF-16 units and not bytes. It bounds
 * a dashboard sent as text; one sent as an object goes through `rawJsonSchema`.
 */
export const ARTIFACT_SPEC_TEXT_MAX_CHARS = 512 * 1024;
export const ARTIFACT_BLOCK_ID_MAX = 256;

export const artifactKindSchema = z.enum(ARTIFACT_KINDS);
export type ArtifactKind = z.infer<typeof artifactKindSchema>;

export const artifactIdSchema = z.uuid();

/**
 * The one range for version numbers in bodies and in paths. The path's pattern lets through up to
 * ten digits, so 9999999999 gets as far as this check and is refused by the maximum.
 */
export const artifactVersionNumber = z.int().min(1).max(ARTIFACT_VERSION_MAX);

/** A version number within a path. */
export const artifactVersionParamSchema = z
  .string()
  .regex(/^[1-9]\d{0,9}$/)
  .transform(Number)
  .pipe(artifactVersionNumber);

/** The dashboard, or the model's text of it, which the server repairs and parses. */
export const artifactSpecInput = z.union([rawJsonSchema, z.string().min(1).max(ARTIFACT_SPEC_TEXT_MAX_CHARS)]);

/**
 * A plain object of fields rather than a schema, so that both request bodies can spread it and
 * stay strict themselves.
 */
export const artifactVersionFields = {
  spec: artifactSpecInput,
  label: labelField.optional(),
  /** The chat that wrote this version. */
  threadId: opencodeIdSchema.optional(),
  /** Calls of one turn share it: the server keeps one version for them all. */
  turnId: opencodeIdSchema.optional(),
};

/**
 * A first version follows nothing, so `parent` isn't among the fields, and a body that carries it
 * is refused as a whole.
 */
export const artifactCreateSchema = z.strictObject(artifactVersionFields);
export type ArtifactCreate = z.infer<typeof artifactCreateSchema>;

/**
 * The id is trimmed before its length is checked, so one made of spaces alone is refused as empty.
 * `block` has no minimum, so an empty string passes here, unlike an empty `spec`.
 */
export const artifactBlockPatchSchema = z.strictObject({
  blockId: z.string().trim().min(1).max(ARTIFACT_BLOCK_ID_MAX),
  block: z.union([rawJsonSchema, z.string()]),
});
export type ArtifactBlockPatch = z.infer<typeof artifactBlockPatchSchema>;

/**
 * The optional `spec` must come after the spread, or the required one would win and a patch alone
 * would fail. The check wants exactly one of the two: for `{}` both comparisons give true, for
 * both fields both give false, and equal results are refused. `parent` may be left out in either
 * case.
 */
export const artifactNewVersionSchema = z
  .strictObject({
    ...artifactVersionFields,
    spec: artifactSpecInput.optional(),
    patch: artifactBlockPatchSchema.optional(),
    /** The version that this one follows. */
    parent: artifactVersionNumber.optional(),
  })
  .refine(({ spec, patch }) => (spec === undefined) !== (patch === undefined), {
    message: 'send either spec or patch',
  });
export type ArtifactNewVersion = z.infer<typeof artifactNewVersionSchema>;

/**
 * The ceiling comes first and the default second, 200 and 50. Both are numbers, so the compiler
 * wouldn't notice them swapped.
 */
export const artifactListQuerySchema = z.object({
  limit: pageLimit(ARTIFACT_LIST_LIMIT_MAX, ARTIFACT_LIST_LIMIT_DEFAULT),
});
export type ArtifactListQuery = z.infer<typeof artifactListQuerySchema>;

/**
 * The enum refuses a code that isn't listed, and with it the whole answer that contains it. A
 * reader that still has a shorter list can't parse a problem with a new code.
 */
export const ARTIFACT_PROBLEM_CODES = [
  'prepare_failed',
  'recipe_failed',
  'slices_failed',
  'empty_slice',
  'condition_false',
  'condition_unknown',
  'chart_not_drawn',
] as const;
export const artifactProblemCodeSchema = z.enum(ARTIFACT_PROBLEM_CODES);
export type ArtifactProblemCode = z.infer<typeof artifactProblemCodeSchema>;

export const artifactProblemSchema = z.object({
  code: artifactProblemCodeSchema,
  text: z.string(),
  detail: z.string().optional(),
  block: z.string().optional(),
  slice: z.string().optional(),
  dataset: z.string().optional(),
});
export type ArtifactProblem = z.infer<typeof artifactProblemSchema>;

/**
 * Shared by the attention mark and the refresh record. The mark needs at least one problem, while
 * a refresh that went well has an empty list.
 */
const refreshedFile = {
  fileId: z.string(),
  fileName: z.string(),
  datasetId: z.string().optional(),
  atMs: msTimestamp,
};

/** A dashboard that the person should look at: its data was refreshed from a file, and something no longer fits. */
export const artifactAttentionSchema = z.object({ ...refreshedFile, problems: z.array(artifactProblemSchema).min(1) });
export type ArtifactAttention = z.infer<typeof artifactAttentionSchema>;

/**
 * Null is a value of its own here: `before` and `after` must both be present, even when one side
 * has nothing to show.
 */
const changedValue = z.union([z.number(), z.string()]).nullable();

export const artifactNumberChangeSchema = z.object({
  block: z.string(),
  title: z.string(),
  before: changedValue,
  after: changedValue,
});
export type ArtifactNumberChange = z.infer<typeof artifactNumberChangeSchema>;

/** The last refresh of a version's data from a replaced file. */
export const artifactRefreshSchema = z.object({
  ...refreshedFile,
  /** The version that the refresh started from. */
  from: wholeNumber.nullable(),
  changes: z.array(artifactNumberChangeSchema),
  problems: z.array(artifactProblemSchema),
});
export type ArtifactRefresh = z.infer<typeof artifactRefreshSchema>;

/**
 * `sourceThreadId` must be sent, if only as null, whereas `attention` may also be missing; code
 * that reads it has to treat null and undefined alike.
 */
export const artifactSummarySchema = z.object({
  id: z.string(),
  kind: artifactKindSchema,
  title: z.string(),
  /** The newest version. */
  headVersion: wholeNumber,
  sourceThreadId: z.string().nullable(),
  createdAtMs: msTimestamp,
  updatedAtMs: msTimestamp,
  attention: artifactAttentionSchema.nullish(),
});
export type ArtifactSummary = z.infer<typeof artifactSummarySchema>;

/**
 * Carries no dashboard, which keeps a list of versions small; the full view below extends it with
 * the content.
 */
export const artifactVersionSummarySchema = z.object({
  id: z.string(),
  n: wholeNumber,
  parent: wholeNumber.nullable(),
  label: z.string().nullable(),
  threadId: z.string().nullable(),
  createdAtMs: msTimestamp,
});
export type ArtifactVersionSummary = z.infer<typeof artifactVersionSummarySchema>;

/** Whether the rows behind the version's numbers can still be read. */
export const artifactRecordsSchema = z.enum(['available', 'source_deleted', 'unavailable']);
export type ArtifactRecords = z.infer<typeof artifactRecordsSchema>;

/**
 * `file` and `sheet` may each be null, and `deleted` marks a part whose entry stays in the list.
 * The `total` next to such a list isn't compared with its length.
 */
export const artifactDatasetPartSchema = z.object({
  file: z.string().nullable(),
  sheet: z.string().nullable(),
  deleted: z.boolean(),
});
export type ArtifactDatasetPart = z.infer<typeof artifactDatasetPartSchema>;

/** What a dataset was assembled from. */
export const artifactDatasetPartsSchema = z.object({
  name: z.string(),
  total: countSchema,
  items: z.array(artifactDatasetPartSchema),
});
export type ArtifactDatasetParts = z.infer<typeof artifactDatasetPartsSchema>;

export const artifactDatasetOriginSchema = z.enum(['file', 'code', 'model', 'web', 'conversation', 'passport']);
export type ArtifactDatasetOrigin = z.infer<typeof artifactDatasetOriginSchema>;

/**
 * `origins` and `parts` are keyed by names that people or models choose, so they use `dictionary`,
 * which keeps even a dataset called `__proto__`. Both may be absent, as may `records`, so a reader
 * can't count on them.
 */
export const artifactVersionViewSchema = artifactVersionSummarySchema.extend({
  spec: jsonObjectSchema,
  sliceResults: jsonObjectSchema.nullish(),
  records: artifactRecordsSchema.optional(),
  /** Both by the dataset's name. */
  origins: dictionary(artifactDatasetOriginSchema).optional(),
  parts: dictionary(artifactDatasetPartsSchema).optional(),
  refresh: artifactRefreshSchema.nullish(),
});
export type ArtifactVersionView = z.infer<typeof artifactVersionViewSchema>;

/**
 * `code` is any string here, so a new kind of note doesn't break a reader as a new problem code
 * would.
 */
export const artifactNoteSchema = z.object({
  code: z.string(),
  message: z.string(),
  block: z.string().optional(),
  slice: z.string().optional(),
});
export type ArtifactNote = z.infer<typeof artifactNoteSchema>;

export const artifactViewSchema = z.object({
  artifact: artifactSummarySchema,
  version: artifactVersionViewSchema,
  notes: z.array(artifactNoteSchema).optional(),
  /** What the server mended in the dashboard's form before it read it. */
  repaired: z.array(z.string()).optional(),
});
export type ArtifactView = z.infer<typeof artifactViewSchema>;

export const artifactListViewSchema = z.object({ items: z.array(artifactSummarySchema) });
export type ArtifactListView = z.infer<typeof artifactListViewSchema>;

export const artifactVersionListViewSchema = z.object({ items: z.array(artifactVersionSummarySchema) });
export type ArtifactVersionListView = z.infer<typeof artifactVersionListViewSchema>;

/**
 * `version` counts the dataset's own versions and not the dashboard's, and has no upper bound of
 * `ARTIFACT_VERSION_MAX`. Column types are free text here, while the record columns below admit
 * six named types.
 */
export const artifactDatasetSnapshotSchema = z.object({
  id: z.string(),
  version: z.int().min(1),
  title: z.string(),
  columns: z.array(z.object({ name: z.string(), type: z.string() })),
  sizeBytes: countSchema,
});
export type ArtifactDatasetSnapshot = z.infer<typeof artifactDatasetSnapshotSchema>;

/**
 * `deniedBy` and `assembling` are literals: the one value or nothing. `assembling: false` would be
 * refused, so the field has to be left out instead.
 */
export const artifactDatasetSnapshotsViewSchema = z.object({
  rowsAllowed: z.boolean(),
  /** The administrator withholds the rows. */
  deniedBy: z.literal('admin').optional(),
  /** A part was removed and the table is being put together again; the dashboard moves to it when it is ready. */
  assembling: z.literal(true).optional(),
  datasets: z.array(artifactDatasetSnapshotSchema),
});
export type ArtifactDatasetSnapshotsView = z.infer<typeof artifactDatasetSnapshotsViewSchema>;

export const artifactRefusalCodes = [
  'invalid_request',
  'invalid_spec',
  'parent_not_found',
  'not_found',
  'payload_too_large',
  'busy',
  'rows_not_allowed',
  'records_unavailable',
  'no_records_behind_point',
  'too_many_records',
  'forbidden_by_admin',
] as const;
export const artifactRefusalCodeSchema = z.enum(artifactRefusalCodes);
export type ArtifactRefusalCode = z.infer<typeof artifactRefusalCodeSchema>;

/**
 * `error` is required and picks the case; `errors` adds messages, each tied to a block where there
 * is one.
 */
export const artifactRefusalSchema = z.object({
  error: artifactRefusalCodeSchema,
  errors: z.array(z.object({ block: z.string().optional(), message: z.string() })).optional(),
});
export type ArtifactRefusal = z.infer<typeof artifactRefusalSchema>;

/**
 * Cells are text, numbers or null, so values of boolean, date and timestamp columns have to come
 * in one of these forms.
 */
export const recordCellSchema = z.union([z.string(), z.number()]).nullable();
export type RecordCell = z.infer<typeof recordCellSchema>;

export const artifactRecordColumnSchema = z.object({
  name: z.string(),
  type: z.enum(['string', 'integer', 'number', 'boolean', 'date', 'timestamp']),
});
export type ArtifactRecordColumn = z.infer<typeof artifactRecordColumnSchema>;

/**
 * `matches` is taken as sent: the schema doesn't compare `point` with `records`, and null must not
 * be read as a mismatch.
 */
export const artifactRecordsMeasureSchema = z.object({
  id: z.string(),
  title: z.string(),
  /** How the records are summed up. */
  agg: z.string(),
  /** The value shown at the point, and the one computed again over the records. */
  point: z.number().nullable(),
  records: z.number().nullable(),
  /** Null where the two can't be compared. */
  matches: z.boolean().nullable(),
});
export type ArtifactRecordsMeasure = z.infer<typeof artifactRecordsMeasureSchema>;

/** The rows behind one point of a chart. */
export const artifactRecordsViewSchema = z.object({
  /** Rows of the source file, or of a dataset that doesn't reach back to it. */
  lineage: z.enum(['rows', 'dataset']),
  dataset: z.object({ id: z.string(), version: wholeNumber, title: z.string() }),
  columns: z.array(artifactRecordColumnSchema),
  rows: z.array(z.array(recordCellSchema)),
  total: countSchema,
  offset: countSchema,
  limit: z.int().min(1),
  point: z.object({ records: countSchema, measures: z.array(artifactRecordsMeasureSchema) }),
});
export type ArtifactRecordsView = z.infer<typeof artifactRecordsViewSchema>;

const recipeAuthor = z.enum(['code', 'model']);

/**
 * `kind` decides which shape applies, so a reader can switch on it and have the fields narrowed.
 * An unlisted kind fails the whole recipe. An author is named for a step and for a dataset's note,
 * but not for a file or a slice.
 */
export const artifactRecipeStepSchema = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('file'),
    name: z.string().nullable(),
    versionAtMs: msTimestamp.nullable(),
    deleted: z.boolean(),
  }),
  z.object({ kind: z.literal('step'), text: z.string(), by: recipeAuthor }),
  z.object({
    kind: z.literal('dataset'),
    name: z.string(),
    rows: wholeNumber.nullable(),
    note: z.object({ text: z.string(), by: recipeAuthor }).nullable(),
  }),
  z.object({ kind: z.literal('slice'), lines: z.array(z.string()) }),
]);
export type ArtifactRecipeStep = z.infer<typeof artifactRecipeStepSchema>;

/** How the dataset of one block was made. */
export const artifactRecipeViewSchema = z.object({
  dataset: z.object({ id: z.string(), version: wholeNumber, name: z.string(), base: z.boolean() }),
  steps: z.array(artifactRecipeStepSchema),
  code: z.object({
    cells: z.array(z.object({ title: z.string().nullable(), code: z.string() })),
    mappers: z.array(z.object({ name: z.string(), code: z.string() })),
    sql: z.string().nullable(),
  }),
});
export type ArtifactRecipeView = z.infer<typeof artifactRecipeViewSchema>;

/**
 * The other three paths are built on this one. The version is inserted as it is, without a check:
 * 1.5 would give `/versions/1.5`, which `artifactVersionParamSchema` refuses.
 */
export const artifactVersionPath = (artifactId: string, version: number) =>
  `/${WIRE_VERSION}/artifacts/${pathSegment(artifactId)}/versions/${version}`;

export const artifactRecordsPath = (artifactId: string, version: number) =>
  `${artifactVersionPath(artifactId, version)}/records`;

/**
 * For version 2 the path ends in `/versions/2/records/xlsx`.
 */
export const artifactRecordsXlsxPath = (artifactId: string, version: number) =>
  `${artifactRecordsPath(artifactId, version)}/xlsx`;

/**
 * `encodeURIComponent` throws on a lone surrogate, so `toWellFormed` first puts U+FFFD in its
 * place. Encoding also keeps an `&` or `=` in the block's id from ending the parameter early:
 * 'a&b' is sent as 'a%26b'.
 */
export const artifactRecipePath = (artifactId: string, version: number, block: string) =>
  `${artifactVersionPath(artifactId, version)}/recipe?block=${encodeURIComponent(block.toWellFormed())}`;

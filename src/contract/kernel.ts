/*
 * Defines the messages about a thread's kernel on two sides: what the application sends and sees,
 * and what a worker is asked and replies. Worker requests and replies are told apart by op, and
 * the three operations have the same names in both. Requests to execute a cell or replay a recipe
 * carry a context of files, datasets and mappers. Many fields have defaults, so a parsed message
 * can hold more than its sender wrote.
 */
import { z } from 'zod';
import { pathSegment } from './box-requests.ts';
import { dictionary } from './dictionary.ts';
import { countSchema, wholeNumber } from './fields.ts';
import { WIRE_VERSION } from './versions.ts';

export const KERNEL_STATES = ['starting', 'live', 'asleep', 'dead'] as const;
export const kernelStateSchema = z.enum(KERNEL_STATES);
export type KernelState = z.infer<typeof kernelStateSchema>;

/** Statuses of a cell as the application sees them. */
export const CELL_STATUSES = ['running', 'ok', 'error', 'timeout', 'oom', 'lost'] as const;
export const cellStatusSchema = z.enum(CELL_STATUSES);
export type CellStatus = z.infer<typeof cellStatusSchema>;

export const CELL_CODE_MAX_CHARS = 100_000;
export const CELL_TIMEOUT_MIN_MS = 1000;
export const CELL_TIMEOUT_MAX_MS = 600_000;
/**
 * Must be kept between the two bounds above by hand, because a Zod default is returned without
 * being checked against them.
 */
export const CELL_TIMEOUT_DEFAULT_MS = 120_000;
export const CELL_TITLE_MAX_CHARS = 200;

export const KERNEL_REFUSALS = [
  'invalid_request',
  'not_found',
  'kernel_unavailable',
  'kernel_not_allowed',
  'kernel_busy',
  'kernel_quota',
  'cpu_quota',
] as const;
/**
 * Comes from the list itself and not from a schema, so nothing here checks a refusal at run time.
 */
export type KernelRefusal = (typeof KERNEL_REFUSALS)[number];

/**
 * Escapes the thread id once. The longer addresses are appended to the result and must not escape
 * it again, or "ses%2F1" would become "ses%252F1".
 */
export const kernelPath = (threadId: string) => `/${WIRE_VERSION}/threads/${pathSegment(threadId)}/kernel`;
export const kernelCellsPath = (threadId: string) => `${kernelPath(threadId)}/cells`;
export const kernelCellPath = (threadId: string, cellId: string) =>
  `${kernelCellsPath(threadId)}/${pathSegment(cellId)}`;

export const KERNEL_WAKE_METHODS = ['fresh', 'snapshot', 'replay'] as const;
export const kernelWakeSchema = z.object({ method: z.enum(KERNEL_WAKE_METHODS), detail: z.string().default('') });

/**
 * The code is kept exactly as sent, while the title is trimmed before its length is checked. A
 * missing title stays undefined; a missing time-out becomes CELL_TIMEOUT_DEFAULT_MS.
 */
export const cellRunRequestSchema = z.object({
  code: z.string().min(1).max(CELL_CODE_MAX_CHARS),
  title: z.string().trim().min(1).max(CELL_TITLE_MAX_CHARS).optional(),
  timeoutMs: wholeNumber.min(CELL_TIMEOUT_MIN_MS).max(CELL_TIMEOUT_MAX_MS).default(CELL_TIMEOUT_DEFAULT_MS),
});
export type CellRunRequest = z.infer<typeof cellRunRequestSchema>;

/**
 * A missing title reads as null, but ms and wake have no default, so the sender must write their
 * null out.
 */
export const cellResultSchema = z.object({
  cellId: z.string(),
  /** The cell's number in the kernel's journal. */
  seq: wholeNumber.min(1),
  title: z.string().nullable().default(null),
  status: cellStatusSchema,
  preview: z.string(),
  ms: countSchema.nullable(),
  wake: kernelWakeSchema.nullable(),
});
export type CellResult = z.infer<typeof cellResultSchema>;

export const kernelInfoSchema = z.object({
  kernelId: z.string(),
  state: kernelStateSchema,
  lastActiveAt: z.string(),
  cells: countSchema,
  snapshotAt: z.string().nullable(),
});
export type KernelInfo = z.infer<typeof kernelInfoSchema>;

/** Unlike the columns of a prepared file, these may have types of the kernel's own. */
const preparedColumns = z.array(z.object({ name: z.string(), type: z.string() }));

/**
 * Shared by a file's longest table and by its sheets, which extend it, so a field added here
 * appears in both.
 */
export const kernelFileLayerSchema = z.object({
  blobId: z.string(),
  sha256: z.string(),
  rows: countSchema,
  columns: preparedColumns,
});

/**
 * The blob and its sizes exist only in the state "ready", so a reader has to check state before
 * using them.
 */
export const kernelContextDocumentSchema = z.discriminatedUnion('state', [
  z.object({
    state: z.literal('ready'),
    blobId: z.string(),
    sha256: z.string(),
    headBytes: countSchema,
    bytes: countSchema,
  }),
  z.object({ state: z.literal('preparing') }),
  z.object({ state: z.literal('failed'), reason: z.string() }),
]);

export const KERNEL_FILE_PREPARE_STATES = ['preparing', 'ready', 'failed'] as const;

/**
 * The fields differ in how they may be empty: layer must be given, if only as null; missing sheets
 * read as an empty list; document may be either null or absent, so a reader has to allow for both.
 */
export const kernelContextFileSchema = z.object({
  fileId: z.string(),
  versionId: z.string(),
  name: z.string(),
  /** The file's longest table, for kernels that know no sheets. */
  layer: kernelFileLayerSchema.nullable(),
  sheets: z
    .array(
      kernelFileLayerSchema.extend({
        sheet: z.string().nullable(),
        /** Name of the assembled dataset that this sheet is a part of. */
        table: z.string().optional(),
        /** Set when the chat has that dataset now: reads of the sheet are refused with this address. */
        tableDataset: z.string().optional(),
      }),
    )
    .default([]),
  prepare: z.object({ state: z.enum(KERNEL_FILE_PREPARE_STATES), reason: z.string().optional() }).optional(),
  /** The assembled dataset that all the file's tables are parts of. */
  table: z.string().optional(),
  document: kernelContextDocumentSchema.nullish(),
});

export const kernelContextDatasetSchema = z.object({
  datasetId: z.string(),
  versionId: z.string(),
  version: wholeNumber.min(1),
  name: z.string(),
  isBase: z.boolean(),
  /** Assembled from parts that the chat holds. */
  logical: z.boolean().optional(),
  blobId: z.string(),
  sha256: z.string(),
  columns: preparedColumns,
  fileVersionIds: z.array(z.string()),
});

/**
 * The u flag is what makes \p{L} and \p{N} work, and it makes the limit of 100 count code points.
 * An accent written as a separate mark is not a letter, so a composed "é" passes while "e"
 * followed by a combining accent is refused.
 */
export const MAPPER_NAME_PATTERN = /^[\p{L}\p{N}_. -]{1,100}$/u;
export const MAPPER_CODE_MAX_CHARS = 20_000;

/**
 * The name may be in any alphabet, but fnName takes only ASCII letters, digits and underscores and
 * can't begin with a digit: "map_1" passes and "1_map" doesn't.
 */
export const kernelMapperSchema = z.object({
  name: z.string().regex(MAPPER_NAME_PATTERN),
  code: z.string().min(1).max(MAPPER_CODE_MAX_CHARS),
  fnName: z.string().regex(/^[A-Za-z_][A-Za-z0-9_]*$/),
});

/**
 * The three lists have defaults and the limits are optional, so an empty object is a complete
 * input. The worker requests rely on this for a missing context.
 */
export const kernelContextSchema = z.object({
  files: z.array(kernelContextFileSchema).default([]),
  datasets: z.array(kernelContextDatasetSchema).default([]),
  mappers: z.array(kernelMapperSchema).default([]),
  /** Limits of one search over the chat's documents. */
  findLimits: z.object({ documents: wholeNumber.min(1), bytes: wholeNumber.min(1) }).optional(),
});
export type KernelContext = z.infer<typeof kernelContextSchema>;

/**
 * Nothing has a default here: the sender must state each field, with null for no snapshot and an
 * empty list for no journal entries.
 */
export const kernelRestoreSchema = z.object({
  snapshot: z.string().nullable(),
  journalAfter: z.array(z.string()),
  journal: z.array(z.string()),
});

/**
 * A prefault is put in before parsing, so a missing context goes through the inner defaults and
 * comes out with three empty lists; a plain default would hand over the empty object as it is. The
 * time-outs here have no upper bound, as CELL_TIMEOUT_MAX_MS is applied only to
 * cellRunRequestSchema.
 */
export const kernelWorkerRequestSchema = z.discriminatedUnion('op', [
  z.object({
    op: z.literal('exec'),
    kernelId: z.string(),
    cellId: z.string(),
    code: z.string(),
    timeoutMs: wholeNumber.min(1),
    restore: kernelRestoreSchema,
    context: kernelContextSchema.prefault({}),
  }),
  z.object({ op: z.literal('sleep'), kernelId: z.string(), uptoSeq: countSchema }),
  z.object({
    op: z.literal('recipe'),
    kernelId: z.string(),
    userId: z.string().optional(),
    refreshId: z.string(),
    datasetId: z.string(),
    name: z.string(),
    cells: z.array(z.string()).min(1),
    timeoutMs: wholeNumber.min(1),
    context: kernelContextSchema.prefault({}),
  }),
]);
export type KernelWorkerRequest = z.infer<typeof kernelWorkerRequestSchema>;

export const PUBLISH_ERRORS = ['replay_mismatch', 'replay_failed', 'replay_missing', 'output_unreadable'] as const;
export const DATASET_NAME_MAX_CHARS = 255;

export const kernelReadsSchema = z.object({
  files: z.array(z.string()).default([]),
  datasets: z.array(z.string()).default([]),
});

/** The failed form stands first: a record with an error is a failure whatever else it carries. */
export const publishRecordSchema = z.union([
  z.object({ name: z.string(), error: z.enum(PUBLISH_ERRORS) }),
  z.object({
    name: z.string().trim().min(1).max(DATASET_NAME_MAX_CHARS),
    output: z.string(),
    label: z.string().max(CELL_TITLE_MAX_CHARS).nullable().default(null),
    rows: countSchema,
    schema: preparedColumns,
    lineage: z.enum(['rows', 'dataset']),
    files: z.array(z.string()).default([]),
    datasets: z.array(z.string()).default([]),
    mappers: z.array(kernelMapperSchema).default([]),
    reads: kernelReadsSchema.prefault({}),
  }),
]);
/**
 * Only the failed form has an error after parsing, so the presence of that key tells the two
 * apart.
 */
export type PublishRecord = z.infer<typeof publishRecordSchema>;

/**
 * The entries are left unchecked here, so one malformed mapper or publish doesn't make the whole
 * reply fail. Each needs parsing with a schema of its own, such as kernelMapperSchema or
 * publishRecordSchema, before its fields are used.
 */
export const kernelEffectsSchema = z.object({
  mappers: z.array(z.unknown()).default([]),
  publishes: z.array(z.unknown()).default([]),
});

/** Statuses of a cell as a worker reports them. */
export const KERNEL_WORKER_CELL_STATUSES = ['ok', 'error', 'timeout', 'oom', 'died'] as const;

/**
 * An executed cell may be reported as "died", which CELL_STATUSES doesn't have, so the status
 * needs translating before it goes into a CellResult. A preview of more than 64,000 characters
 * fails the reply and isn't cut. A recipe's publish is unchecked here, and a missing one reads as
 * null.
 */
export const kernelWorkerReplySchema = z.discriminatedUnion('op', [
  z.object({
    op: z.literal('exec'),
    status: z.enum(KERNEL_WORKER_CELL_STATUSES),
    preview: z.string().max(64_000),
    ms: countSchema,
    out_chars: countSchema.default(0),
    cpu_ms: countSchema.optional(),
    wake: kernelWakeSchema.nullable().default(null),
    effects: kernelEffectsSchema.prefault({}),
  }),
  z.object({
    op: z.literal('recipe'),
    status: z.enum(['ok', 'failed']),
    error: z.string().max(64).nullable().default(null),
    detail: z.string().max(4000).default(''),
    ms: countSchema,
    cpu_ms: countSchema.optional(),
    publish: z.unknown().default(null),
  }),
  z.object({
    op: z.literal('sleep'),
    snapshot: z.string().nullable(),
    meta: dictionary(z.unknown()).nullable().default(null),
    cpu_ms: countSchema.optional(),
  }),
]);
export type KernelWorkerReply = z.infer<typeof kernelWorkerReplySchema>;

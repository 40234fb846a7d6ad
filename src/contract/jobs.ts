// Waits for a caller: the application doesn't work off the server's jobs yet.
import { z } from 'zod';
import { dictionary } from './dictionary.ts';
import { countSchema, wholeNumber } from './fields.ts';

export const JOB_KINDS = [
  'prepare',
  'kernel',
  'query',
  'assemble',
  'relate',
  'image',
  'summary',
  'measure',
  'measure_ashby',
] as const;
export const jobKindSchema = z.enum(JOB_KINDS);
export type JobKind = z.infer<typeof jobKindSchema>;

export const WORKER_SITES = ['our', 'customer'] as const;

export const WORKER_LEASE_MIN_SECONDS = 5;
export const WORKER_LEASE_MAX_SECONDS = 600;
export const WORKER_LEASE_DEFAULT_SECONDS = 60;

const leaseSeconds = wholeNumber
  .min(WORKER_LEASE_MIN_SECONDS)
  .max(WORKER_LEASE_MAX_SECONDS)
  .default(WORKER_LEASE_DEFAULT_SECONDS);

export const workerRegisterSchema = z.object({
  kinds: z.array(jobKindSchema).min(1),
  capacity: wholeNumber.min(1).max(64).default(1),
  site: z.enum(WORKER_SITES).default('our'),
});

/** The token is the worker's secret and never logged. */
export const workerCredentialsSchema = z.object({ workerId: z.string(), token: z.string() });

export const jobClaimRequestSchema = z.object({ kinds: z.array(jobKindSchema).min(1).optional(), leaseSeconds });

export const leaseExtendSchema = z.object({ leaseSeconds });

export const leasedJobSchema = z.object({
  id: z.string(),
  kind: jobKindSchema,
  payload: dictionary(z.unknown()),
  attempt: wholeNumber.min(1),
  /** End of the lease. */
  lockedUntil: z.string(),
});
export type LeasedJob = z.infer<typeof leasedJobSchema>;

export const jobBlobInputSchema = z.object({ blobId: z.string(), name: z.string(), pipelineVer: z.string() });

export const JOB_ERROR_PATTERN = /^[a-z_]{1,64}$/;
export const jobErrorSchema = z.object({
  error: z.string().regex(JOB_ERROR_PATTERN),
  retryable: z.boolean().default(false),
});

export const IMAGE_OUTPUT_NAME = 'image';
export const JOB_OUTPUT_NAMES = ['okf', 'snapshot', IMAGE_OUTPUT_NAME] as const;
export const TABLE_OUTPUT_PATTERN = /^table-([1-9]|1\d|20)$/;
export const DATASET_OUTPUT_PATTERN = /^dataset-([1-9]|1\d|20)$/;
export const jobOutputNameSchema = z.union([
  z.enum(JOB_OUTPUT_NAMES),
  z.string().regex(TABLE_OUTPUT_PATTERN),
  z.string().regex(DATASET_OUTPUT_PATTERN),
]);
export const jobOutputRefSchema = z.object({ outputId: z.string() });

export const PREPARED_COLUMN_TYPES = ['string', 'integer', 'number', 'boolean', 'date', 'timestamp'] as const;
export const preparedColumnSchema = z.object({ name: z.string().min(1), type: z.enum(PREPARED_COLUMN_TYPES) });
export type PreparedColumn = z.infer<typeof preparedColumnSchema>;

export const SLICE_REF_ID_PATTERN = /^[A-Za-z_][A-Za-z0-9_]*$/;
export const preparedSliceRefSchema = z.object({
  id: z.string().regex(SLICE_REF_ID_PATTERN),
  ref: z.string().min(1),
  title: z.string(),
  slice: dictionary(z.unknown()),
  /** The chart that the file's passport suggests for this slice. */
  chart: z
    .object({
      type: z.string(),
      enc: dictionary(z.string()),
      alternatives: z.array(z.string()),
      scenario: z.string(),
    })
    .optional(),
});
export type PreparedSliceRef = z.infer<typeof preparedSliceRefSchema>;

export const preparedCorrelationSchema = z.object({
  method: z.literal('spearman'),
  status: z.string(),
  columns: z.array(z.string()),
  matrix: z.array(z.array(z.number().nullable())),
  groups: z.array(z.array(z.string())),
});

const preparedTableFields = {
  output: z.string(),
  rows: countSchema,
  columns: z.array(preparedColumnSchema).min(1),
  correlation: preparedCorrelationSchema.optional(),
  slices: z.array(preparedSliceRefSchema).default([]),
};

export const PREPARE_TABLES_MAX = 20;

export const prepareResultSchema = z.object({
  pipelineVer: z.string(),
  format: z.string(),
  okf: z.object({ output: z.string(), sourceChars: countSchema.optional() }),
  /** In the order of the workbook's sheets; the N-th is the output "table-N". */
  tables: z
    .array(
      z.object({
        ...preparedTableFields,
        sheet: z.string().min(1).nullable().default(null),
        /**
         * The file's whole header, when empty columns were left out of the table: the parts of one table are matched
         * by it, and a column may be empty in one part only.
         */
        header: z.array(z.string()).optional(),
        /** Title line of the sheet's document in the passport, where its "# Datasets" section goes. */
        anchor: z.string().max(2000).optional(),
      }),
    )
    .max(PREPARE_TABLES_MAX)
    .default([])
    .refine((tables) => new Set(tables.map(({ sheet }) => sheet)).size === tables.length, {
      error: 'one table per sheet',
    }),
});
export type PrepareResult = z.infer<typeof prepareResultSchema>;

const pageNumber = wholeNumber.min(1);
const imageRange = z.object({ start: countSchema, end: wholeNumber.min(1) });

export const imageResultSchema = z.object({
  pipelineVer: z.string(),
  image: z.object({
    output: z.string(),
    headBytes: wholeNumber.min(1),
    format: z.string(),
    sections: countSchema,
    blocks: countSchema,
    tokens: countSchema,
    pages: pageNumber.optional(),
    textlessPages: z.array(pageNumber).optional(),
    opening: imageRange,
    toolOpening: imageRange.optional(),
  }),
});
export type ImageResult = z.infer<typeof imageResultSchema>;

export const GROUP_PARTS_MAX = 20;

export const assemblePartSchema = z.object({
  fileVersionId: z.string(),
  /** The file's name as the person sees it. */
  file: z.string().min(1),
  sheet: z.string().min(1).nullable(),
  blobId: z.string(),
  rows: countSchema,
  header: z.array(z.string()).optional(),
});

export const assembleJobPayloadSchema = z.object({
  ownerUserId: z.string(),
  threadId: z.string(),
  logicalName: z.string().min(1),
  title: z.string().min(1),
  pipelineVer: z.string(),
  /** In the order in which they are joined. */
  parts: z.array(assemblePartSchema).min(2).max(GROUP_PARTS_MAX),
});
export type AssembleJobPayload = z.infer<typeof assembleJobPayloadSchema>;

export const assembleResultSchema = z.object({
  pipelineVer: z.string(),
  okf: z.object({ output: z.string() }),
  table: z.object(preparedTableFields),
  duplicatesRemoved: countSchema,
  /** Columns that are empty in every part and left out of the table. */
  emptyColumns: z.array(z.string()).default([]),
});
export type AssembleResult = z.infer<typeof assembleResultSchema>;

export const RELATE_TABLES_MAX = 20;
export const RELATIONS_MAX = 200;

export const relateTableSchema = z.object({
  /** "file:VERSION:SHEET" for a file's table, "group:NAME" for an assembled one. */
  key: z.string().min(1),
  name: z.string().min(1),
  blobId: z.string(),
  rows: countSchema,
});

export const relateJobPayloadSchema = z.object({
  ownerUserId: z.string(),
  threadId: z.string(),
  pipelineVer: z.string(),
  tables: z.array(relateTableSchema).min(2).max(RELATE_TABLES_MAX),
});
export type RelateJobPayload = z.infer<typeof relateJobPayloadSchema>;

/** `table` is a place in the job's `tables`. */
export const relationEndSchema = z.object({ table: countSchema, column: z.string().min(1) });

export const relationSchema = z.object({
  kind: z.enum(['value-overlap', 'name-match']),
  key: relationEndSchema,
  ref: relationEndSchema,
  share: z.number().min(0).max(1),
  shared: countSchema,
  keys: countSchema,
});
export type Relation = z.infer<typeof relationSchema>;

export const relateResultSchema = z.object({
  pipelineVer: z.string(),
  relations: z.array(relationSchema).max(RELATIONS_MAX),
  /** The deadline came before every pair of tables was compared. */
  partial: z.boolean().default(false),
});
export type RelateResult = z.infer<typeof relateResultSchema>;

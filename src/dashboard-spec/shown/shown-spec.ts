import { z } from 'zod';
import { dictionary } from '../../contract/dictionary.ts';
import { CHART_INTENTS, COLOR_ROLES, LABEL_MODES } from '../charts/chart-types.ts';
import { cellSchema } from '../slices/slice-results.ts';
import {
  chartTypeField,
  closedEnum,
  currencyField,
  encodingOf,
  highlightSchema,
  layoutRowSchema,
  type Semantic,
  semanticOf,
  sourceSchema,
  textField,
} from '../spec-fields.ts';
import {
  BLOCK_KINDS,
  COMPARE_GOOD,
  DATE_GRAINS,
  DEFAULT_GRADE,
  GRADES,
  INLINE_DATASET_ORIGINS,
  INSIGHT_STATUSES,
  INSIGHT_TYPES,
  INSIGHT_VARIANTS,
  SEVERITIES,
} from '../vocabulary.ts';

/** In dashboards that carry their numbers, money without a currency is roubles. */
const semantic: z.ZodType<Semantic> = semanticOf(currencyField.default('RUB'));
const grade = closedEnum(GRADES).default(DEFAULT_GRADE);

export const VALUE_ID_RULE = 'value ids must match [A-Za-z0-9_.-]+ so that {{id}} can refer to them';
const valueId = z.string().regex(/^[A-Za-z0-9_.-]+$/, VALUE_ID_RULE);

const columnSchema = z.object({ id: textField, title: z.string(), semantic });
export type ShownColumn = z.infer<typeof columnSchema>;

const PROVENANCE_RULE =
  'provenance { "dataset": "<dataset id>" } is required: name the dataset this block was computed from (add it to datasets)';
const provenanceSchema = z.object(
  {
    dataset: z.string(PROVENANCE_RULE).trim().min(1, PROVENANCE_RULE),
    metrics: z.array(textField).default([]),
    note: z.string().optional(),
  },
  PROVENANCE_RULE,
);

const datasetSchema = z.object({
  id: textField,
  title: textField.optional(),
  sources: z.array(textField).default([]),
  grade,
  rows: z.int().min(0).nullish(),
  recipe: z.array(z.string()).default([]),
  columns: z.array(columnSchema).default([]),
  version: z.int().min(1).optional(),
  origin: closedEnum(INLINE_DATASET_ORIGINS).optional(),
});

const metricSchema = z.object({
  id: textField,
  title: textField,
  semantic,
  /** How it is computed. */
  formula: z.string(),
  sql: z.string().optional(),
  dataset: textField,
  grade,
  /** Under this name the server tells how it was computed. */
  slice: z.string().optional(),
});

const valueSchema = z.object({
  value: z.number(),
  semantic,
  metric: textField.optional(),
  filter: z.string().optional(),
  grade,
  /** The row that it was read from, by column. */
  point: dictionary(cellSchema).optional(),
});

const JOINS = ['sum', 'min', 'max'] as const;

const rows = z.array(z.array(cellSchema));

/** How the rows of a chart were counted. Dashboards of the first version don't say: there units decide. */
const countedSchema = z.object({
  /** What several rows on one point become, by column of values: those of any other column can't be put together. */
  joins: dictionary(closedEnum(JOINS)).default({}),
  /** Columns that hold shares: their whole is 100, also where rows are missing. */
  shares: z.array(z.string()).default([]),
  /** By column of dates, the period that one row stands for. */
  grains: dictionary(closedEnum(DATE_GRAINS)).default({}),
  /** More rows were counted than are here. */
  cut: z.boolean().default(false),
  /** They were chosen by size: between two dates others may be missing. */
  ranked: z.boolean().default(false),
});
export type Counted = z.infer<typeof countedSchema>;

const chartSchema = z.object({
  type: chartTypeField,
  intent: closedEnum(CHART_INTENTS).optional(),
  title: textField,
  subtitle: z.string().optional(),
  data: z.object({ columns: z.array(columnSchema).min(1), rows: rows.min(1) }),
  enc: encodingOf(textField),
  colorRole: closedEnum(COLOR_ROLES).optional(),
  highlight: highlightSchema.optional(),
  labels: closedEnum(LABEL_MODES).optional(),
  counted: countedSchema.optional().catch(undefined),
  /** How many bars, lines or parts are drawn, where others had no room. */
  drawn: z
    .object({ shown: z.int(), of: z.int(), missing: z.array(z.string()).default([]) })
    .optional()
    .catch(undefined),
  provenance: provenanceSchema,
});
export type ShownChart = z.infer<typeof chartSchema>;

const block = <Kind extends string, Fields extends z.ZodRawShape>(kind: Kind, fields: Fields) =>
  z.object({ id: textField, kind: z.literal(kind), ...fields });

const KINDS = `supported block kinds: ${BLOCK_KINDS.join(', ')}`;

export const shownBlockSchema = z.discriminatedUnion(
  'kind',
  [
    block('section', { title: textField }),
    block('number', {
      title: textField,
      value: valueId,
      compare: z.object({ label: z.string(), value: valueId, good: closedEnum(COMPARE_GOOD) }).optional(),
      spark: z.object({ semantic, points: z.array(z.tuple([z.string(), z.number()])) }).optional(),
    }),
    block('chart', { chart: chartSchema }),
    block('table', {
      title: textField,
      columns: z.array(columnSchema).min(1),
      rows,
      total: z.array(cellSchema).optional(),
      highlight: highlightSchema.optional(),
      /** There are more rows than the server gives, and nobody asked for these only. */
      cut: z.boolean().optional().catch(undefined),
      provenance: provenanceSchema,
    }),
    block('insight', {
      variant: closedEnum(INSIGHT_VARIANTS).default('insight'),
      type: closedEnum(INSIGHT_TYPES).optional(),
      title: textField,
      body: z.string().optional(),
      condition: z.string().optional(),
      status: closedEnum(INSIGHT_STATUSES).optional(),
      evidence: z.array(textField).default([]),
      severity: closedEnum(SEVERITIES).optional(),
      /** What it stands on that no block draws. */
      evidenceRecords: z
        .array(z.object({ slice: textField, title: textField, dataset: z.string().optional() }))
        .optional(),
    }),
    block('note', { text: textField }),
  ],
  {
    error({ input, code }) {
      if (code !== 'invalid_union') return;
      const { kind } = Object(input) as { kind?: unknown };
      if (typeof kind === 'string') return `"${kind}" is not supported at this stage; ${KINDS}`;
      return `kind is ${JSON.stringify(kind) ?? 'missing'}; ${KINDS}`;
    },
  },
);
export type ShownBlock = z.infer<typeof shownBlockSchema>;
export type ShownTable = Extract<ShownBlock, { kind: 'table' }>;

/** Read one by one: a field that is broken keeps none of the others from being read. */
export const shownFields = {
  title: textField,
  label: z.string().optional(),
  sources: z.array(sourceSchema).default([]),
  datasets: z.array(datasetSchema).default([]),
  metrics: z.array(metricSchema).default([]),
  values: dictionary(valueSchema, valueId).default({}),
  rows: z.array(layoutRowSchema).default([]),
};

/** A dashboard with all its numbers: what every view draws. So were dashboards stored in their first version. */
export const shownSpecSchema = z.object({ ...shownFields, blocks: z.array(shownBlockSchema).min(1) });
export type ShownSpec = z.infer<typeof shownSpecSchema>;

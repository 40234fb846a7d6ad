/** The words and limits of dashboards. Without zod: the engine's plugin reads them, too. */
export const GRADES = [
  'file_exact',
  'file_extracted',
  'file_perceived',
  'user_words',
  'model_interpretation',
  'external',
  'model_knowledge',
] as const;
export type Grade = (typeof GRADES)[number];
export const DEFAULT_GRADE = 'model_interpretation' satisfies Grade;

export const SOURCE_KINDS = [
  'file',
  'pasted_table',
  'user_words',
  'conversation',
  'connector',
  'web',
  'model_knowledge',
  'artifact',
] as const;

/** Stands in place of the links that nobody has seen. */
export const UNCONFIRMED_LINK = 'адрес не подтверждён';

export const DATE_GRAINS = ['day', 'week', 'month', 'quarter', 'year'] as const;
export const SEMANTIC_TYPES = [
  'count',
  'money',
  'percent',
  'pp',
  'number',
  'date',
  'category',
  'region',
  'text',
] as const;
export const NUMERIC_SEMANTIC_TYPES: ReadonlySet<string> = new Set(['count', 'money', 'percent', 'pp', 'number']);
/** Numbers that can be added up. */
export const AMOUNT_SEMANTIC_TYPES: ReadonlySet<string> = new Set(['count', 'money', 'number']);

export const BLOCK_KINDS = ['section', 'number', 'chart', 'table', 'insight', 'note'] as const;
export const ROW_WIDTHS = ['1/3', '1/2', '2/3', '1'] as const;
export const COMPARE_GOOD = ['up', 'down', 'none'] as const;

export const INSIGHT_VARIANTS = ['insight', 'anomaly'] as const;
export const INSIGHT_TYPES = [
  'leader',
  'concentration',
  'trend',
  'turn',
  'jump',
  'outlier',
  'rhythm',
  'relation',
  'gap',
  'goal',
  'data_quality',
] as const;
export const INSIGHT_STATUSES = ['holds', 'changed', 'broken'] as const;
export const SEVERITIES = ['low', 'medium', 'high'] as const;

export const INLINE_DATASET_ORIGINS = ['web', 'conversation', 'passport'] as const;
export const DATASET_COLUMN_TYPES = ['string', 'integer', 'number', 'boolean', 'date', 'timestamp'] as const;
export type DatasetColumnType = (typeof DATASET_COLUMN_TYPES)[number];

export const SLICE_AGGREGATES = [
  'sum',
  'count',
  'count_distinct',
  'avg',
  'min',
  'max',
  'median',
  'p25',
  'p75',
] as const;
export type SliceAggregate = (typeof SLICE_AGGREGATES)[number];

export const MAX_SLICES = 50;
export const MAX_SLICE_FILTERS = 50;
export const MAX_SLICE_GROUPS = 10;
export const MAX_SLICE_MEASURES = 20;
export const MAX_SLICE_ROWS = 10_000;
export const MAX_FILTER_VALUES = 1000;
export const MAX_CORRELATION_COLUMNS = 12;
/** A pair of columns with fewer rows in common has no correlation. */
export const CORRELATION_MIN_ROWS = 10;
export const CORRELATION_OUTPUTS = { groups: ['x', 'y'], measures: ['rho', 'n'] } as const;

export const INLINE_DATASET_MAX_ROWS = 5000;
export const INLINE_DATASET_MAX_COLUMNS = 100;
export const INLINE_DATASET_MAX_TABLES = 10;
/** Of a call that shows a dashboard, with all its tables. */
export const MAX_ARTIFACT_BODY_BYTES = 2 * 1024 * 1024;

/** The server's own column of row numbers. */
export const RECORD_ROW_COLUMN = 'file_row_number';

/** Names that mean something else to every object. */
export const RESERVED_NAMES: ReadonlySet<string> = new Set(['__proto__', 'constructor', 'prototype']);

interface NamedColumn {
  readonly name: string;
  readonly type: string;
}

/** Columns as the server lists them; a type that isn't known here counts as text. */
export function datasetColumnsOf(columns: readonly NamedColumn[]) {
  return columns.map(({ name, type }) => ({
    name,
    type: DATASET_COLUMN_TYPES.find((known) => known === type) ?? 'string',
  }));
}

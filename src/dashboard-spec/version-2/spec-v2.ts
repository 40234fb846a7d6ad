/*
 * Zod schemas for a dashboard of version 2, built from shared fields and the lists in the
 * vocabulary. A spec joins its parts by name: blocks name slices, slices sit in a dictionary under
 * their names, and datasets name the sources they were made from. Each schema checks the shape of
 * its own part, and the types are inferred from the schemas, so the two change together.
 * `isArtifactSpecV2` looks at nothing but the version number, so a value that passes it has yet to
 * be parsed.
 */
import { z } from 'zod';
import { dictionary } from '../../contract/dictionary.ts';
import { isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { CHART_INTENTS, COLOR_ROLES, LABEL_MODES } from '../charts/chart-types.ts';
import { sliceSchema } from '../slices/slice.ts';
import {
  chartTypeField,
  closedEnum,
  encodingOf,
  highlightSchema,
  layoutRowSchema,
  nameField,
  sliceNameField,
  sourceSchema,
  textField,
} from '../spec-fields.ts';
import {
  COMPARE_GOOD,
  INLINE_DATASET_ORIGINS,
  INSIGHT_TYPES,
  INSIGHT_VARIANTS,
  MAX_SLICES,
  SEVERITIES,
} from '../vocabulary.ts';

const datasetSchema = z.object({
  id: textField,
  version: z.int().min(1),
  title: z.string().optional(),
  /** Of one that the server has made from a table in a call. */
  origin: closedEnum(INLINE_DATASET_ORIGINS).optional(),
  sources: z.array(textField).optional(),
});

const chartSchema = z.object({
  type: chartTypeField,
  intent: closedEnum(CHART_INTENTS).optional(),
  title: textField,
  subtitle: z.string().optional(),
  slice: sliceNameField,
  /** Columns of the slice. */
  enc: encodingOf(nameField),
  colorRole: closedEnum(COLOR_ROLES).optional(),
  highlight: highlightSchema.optional(),
  labels: closedEnum(LABEL_MODES).optional(),
});

/**
 * `Kind` is a type parameter so that the literal survives inference: the union below needs it to
 * pick a member, and code that switches on `kind` needs it to narrow. `fields` is spread last, so
 * an `id` or `kind` among them would replace the common one.
 */
const block = <Kind extends string, Fields extends z.ZodRawShape>(kind: Kind, fields: Fields) =>
  z.object({ id: nameField, kind: z.literal(kind), ...fields });

export const blockV2Schema = z.discriminatedUnion('kind', [
  block('section', { title: textField }),
  block('number', {
    title: textField,
    value: textField,
    compare: z.object({ label: z.string(), value: textField, good: closedEnum(COMPARE_GOOD) }).optional(),
  }),
  block('chart', { chart: chartSchema }),
  block('table', { title: textField, slice: sliceNameField, highlight: highlightSchema.optional() }),
  block('insight', {
    variant: closedEnum(INSIGHT_VARIANTS).default('insight'),
    type: closedEnum(INSIGHT_TYPES).optional(),
    title: textField,
    body: z.string().optional(),
    condition: z.string().optional(),
    evidence: z.array(nameField).default([]),
    severity: closedEnum(SEVERITIES).optional(),
  }),
  block('note', { text: textField }),
]);
export type BlockV2 = z.infer<typeof blockV2Schema>;
export type ChartV2 = z.infer<typeof chartSchema>;

/** A dashboard as the model describes it and the server stores it: the numbers come from its slices. */
export const artifactSpecV2Schema = z.object({
  version: z.literal(2),
  title: textField,
  label: z.string().optional(),
  sources: z.array(sourceSchema).optional(),
  datasets: z.array(datasetSchema).min(1),
  slices: dictionary(sliceSchema, sliceNameField).refine((slices) => Object.keys(slices).length <= MAX_SLICES, {
    message: `at most ${MAX_SLICES} slices`,
  }),
  blocks: z.array(blockV2Schema).min(1),
  rows: z.array(layoutRowSchema).default([]),
});
/**
 * The type after parsing, with defaults filled in: `rows` is an array even where the input had
 * none.
 */
export type ArtifactSpecV2 = z.infer<typeof artifactSpecV2Schema>;

/** What a person knows a dataset by: its title, else its files. Its id says nothing to anybody. */
export function datasetTitle({ datasets, sources = [] }: ArtifactSpecV2, id: string): string | undefined {
  // An unknown id falls back to `{}`, so it ends as `undefined` instead of throwing. An empty
  // title counts as none: with sources `s1` and `s2` of files `a.csv` and `b.csv`, the result is
  // `a.csv, b.csv`.
  const { title, sources: named = [] } = datasets.find((dataset) => dataset.id === id) ?? {};
  const files = sources.filter((source) => source.kind === 'file' && named.includes(source.id));
  return title || files.map((source) => source.file || source.title).join(', ') || undefined;
}

/** Anything else is read as a dashboard of the first version. */
export const isArtifactSpecV2 = (value: unknown): value is JsonObject => isJsonObject(value) && value.version === 2;

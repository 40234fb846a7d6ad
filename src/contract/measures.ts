// Waits for a caller: the application doesn't compute measures for the server yet.
import { z } from 'zod';
import { dictionary } from './dictionary.ts';
import { countSchema } from './fields.ts';

/** Longest name of a version or a model. */
export const MEASURE_VERSION_MAX = 200;
/**
 * Bounds the length of a single vector; whether the vectors of one result agree in length isn't
 * checked.
 */
export const MEASURE_EMBEDDING_MAX_DIMS = 16_384;

const versionField = z.string().min(1).max(MEASURE_VERSION_MAX);
/**
 * A longer message fails the whole result: it is refused, not shortened.
 */
const errorsField = dictionary(z.string().max(2000));

export const measureEmbeddingVectorSchema = z.array(z.number()).min(1).max(MEASURE_EMBEDDING_MAX_DIMS);

export const measureJobPayloadSchema = z.object({
  messageId: z.string().min(1),
  threadId: z.string().min(1),
  userId: z.string().min(1),
});
export type MeasureJobPayload = z.infer<typeof measureJobPayloadSchema>;

export const measureVersionedPayloadSchema = measureJobPayloadSchema.extend({ version: versionField });
export type MeasureVersionedPayload = z.infer<typeof measureVersionedPayloadSchema>;

/**
 * An embedding may be left out, but an empty array is not accepted in its place.
 */
export const measureInputMessageSchema = z.object({
  id: z.string(),
  text: z.string(),
  embedding: measureEmbeddingVectorSchema.optional(),
});

/**
 * At least one message is needed; messageId isn't compared with the ids in messages.
 */
export const measureInputSchema = z.object({
  messageId: z.string(),
  userId: z.string().min(1),
  messages: z.array(measureInputMessageSchema).min(1),
});
export type MeasureInput = z.infer<typeof measureInputSchema>;

/**
 * The four measures and embeddingModel are nullable, not optional: without a value they must be
 * sent as null, since a missing key fails. Omitted embeddings become {} before validation, so the
 * refinement can count keys without testing for undefined. { m1: [0.5] } with a null model is
 * refused, while {} passes with or without a model.
 */
export const measureResultSchema = z
  .object({
    version: versionField,
    ntok: countSchema,
    factDensity: z.number().nullable(),
    redundancy: z.number().nullable(),
    semNovelty: z.number().nullable(),
    intrinsicDim: z.number().nullable(),
    embeddingModel: versionField.nullable(),
    embeddings: dictionary(measureEmbeddingVectorSchema, z.string().min(1)).prefault({}),
    errors: errorsField,
    computedMs: countSchema,
  })
  .refine(({ embeddings, embeddingModel }) => embeddingModel !== null || Object.keys(embeddings).length === 0, {
    error: 'embeddings require embeddingModel',
  });
export type MeasureResult = z.infer<typeof measureResultSchema>;

/**
 * Unlike embeddingModel above, llmModel can't be null, even when every measure is.
 */
export const measureAshbyResultSchema = z.object({
  version: versionField,
  vTask: countSchema.nullable(),
  hBits: z.number().nullable(),
  vB: countSchema.nullable(),
  hB: z.number().nullable(),
  taskSpec: dictionary(z.unknown()).nullable(),
  llmModel: versionField,
  errors: errorsField,
  ashbyComputedMs: countSchema,
});
export type MeasureAshbyResult = z.infer<typeof measureAshbyResultSchema>;

/*
 * Validates the data that creates or changes providers and models, and the models that a provider
 * offers ready-made. The create schemas are the source: the update schemas loosen them and the
 * seed schema cuts the model one down, so a field added to a create schema also reaches those
 * derived from it. Fields that several schemas need are declared once at the top.
 */
import { z } from 'zod';
import { descriptionField } from './catalogue-entries.ts';
import { scopeRefSchema } from './scopes.ts';

export const routingSortValues = ['throughput', 'latency', 'price'] as const;
export const modelKindValues = ['chat', 'transcription'] as const;

const someText = z.string().min(1);

/** Name of the environment variable that holds a provider's key on the server. */
export const apiKeyEnvField = z.string();

export const modelKindField = z.enum(modelKindValues).optional();

/**
 * Absent, null and a whole number from 1 to 100,000,000 all pass, and stay distinct in the output.
 */
export const tokenLimitField = z.int().min(1).max(100_000_000).nullish();

export const modelLimitShape = { contextWindow: tokenLimitField, maxOutputTokens: tokenLimitField };

/** How the upstream service chooses among those who run a model. */
export const upstreamRoutingSchema = z
  .strictObject({
    sort: z.enum(routingSortValues).optional(),
    ignore: z.array(someText).min(1).optional(),
  })
  .refine((routing) => routing.sort !== undefined || routing.ignore !== undefined, {
    message: 'routing must name a sort or an ignore list',
  });
export type UpstreamRouting = z.infer<typeof upstreamRoutingSchema>;

export const routingField = upstreamRoutingSchema.nullish();

export const providerCreateSchema = z.object({
  name: someText,
  baseUrl: someText,
  apiKeyEnv: apiKeyEnvField.nullish(),
  enabled: z.boolean().optional(),
  routing: routingField,
});
export type ProviderCreate = z.infer<typeof providerCreateSchema>;

/**
 * Just these two need loosening, as the other members are already optional. A new required member
 * of the create schema has to be named here too, or every update would have to send it.
 */
export const providerUpdateSchema = providerCreateSchema.partial({ name: true, baseUrl: true });
export type ProviderUpdate = z.infer<typeof providerUpdateSchema>;

export const modelCreateSchema = z.object({
  providerId: someText,
  providerModelId: someText,
  name: someText,
  description: descriptionField,
  kind: modelKindField,
  isDefault: z.boolean().optional(),
  enabled: z.boolean().optional(),
  acceptsImage: z.boolean().optional(),
  acceptsPdf: z.boolean().optional(),
  ...modelLimitShape,
  routing: routingField,
  scope: scopeRefSchema,
});
export type ModelCreate = z.infer<typeof modelCreateSchema>;

/**
 * Even {} passes. A scope may be left out, but one that is sent must be complete.
 */
export const modelUpdateSchema = modelCreateSchema.partial();
export type ModelUpdate = z.infer<typeof modelUpdateSchema>;

/** A model that a provider offers ready-made. */
export const providerModelSeedSchema = modelCreateSchema
  .omit({ providerId: true, acceptsImage: true, acceptsPdf: true, routing: true, scope: true })
  .strict();
export type ProviderModelSeed = z.infer<typeof providerModelSeedSchema>;

export const providerModelSeedsSchema = z.array(providerModelSeedSchema);

/*
 * Serves the list of models that a signed-in person may use, for one kind at a time and for chat
 * when the query names none. The choice itself is made by modelsFor; here its entries are only cut
 * down to the fields that applications get.
 */
import { z } from 'zod';
import { modelKindField, tokenLimitField } from '../../../src/contract/models.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { modelsFor } from './model-catalogue.ts';

const modelsSchema = z.object({
  models: z.array(
    z.object({
      id: z.string().min(1),
      name: z.string().min(1),
      description: z.string().nullable(),
      acceptsImage: z.boolean(),
      acceptsPdf: z.boolean(),
      capabilitiesVerifiedAt: z.iso.datetime().nullable(),
      contextWindow: tokenLimitField,
      maxOutputTokens: tokenLimitField,
    }),
  ),
});

export function modelRoutes({ database, routes }: BoxParts): Routes {
  return {
    [`GET /${WIRE_VERSION}/models`]: routes.forPeople(
      { query: z.object({ kind: modelKindField }), answer: modelsSchema },
      ({ person, query: { kind = 'chat' } }) => ({
        models: modelsFor(database, person.id, kind).map(({ id, name, details }) => {
          // Provider ids, kind, default flag and routing are left behind here, so they don't reach
          // people.
          const { description, acceptsImage, acceptsPdf, contextWindow, maxOutputTokens } = details;
          const limits = { contextWindow, maxOutputTokens };
          // The catalogue stores no time of verification, while the schema requires the field, so
          // it is null for every model.
          return { id, name, description, acceptsImage, acceptsPdf, capabilitiesVerifiedAt: null, ...limits };
        }),
      }),
    ),
  };
}

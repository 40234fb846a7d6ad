/*
 * Builds the routes by which administrators list, add, change, move and remove the models of a
 * box. A write that stores details or a scope first passes refusalOf, which compares the wanted
 * state with the other stored models; the catalogue is touched only when that gives null. Refusals
 * are returned as ready replies rather than thrown, so a handler has to look for one before it
 * goes on.
 */
import { z } from 'zod';
import {
  modelCreateSchema,
  modelKindValues,
  modelUpdateSchema,
  tokenLimitField,
} from '../../../src/contract/models.ts';
import { scopeChangeSchema } from '../../../src/contract/scopes.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import { type Entry, type RecordScope, recordScopeSchema } from '../access/catalogue.ts';
import { grantRoutes } from '../access/grant-routes.ts';
import { sharedPlaceFor } from '../access/managing.ts';
import type { BoxParts } from '../box-parts.ts';
import { ReadyReply, refuse, stated } from '../checked-routes.ts';
import { type ModelDetails, openModels, providersOf } from './model-catalogue.ts';

const PATH = `/${WIRE_VERSION}/admin/models`;

const modelRecordSchema = z.object({
  id: z.string(),
  name: z.string(),
  description: z.string().nullable(),
  enabled: z.boolean(),
  scope: recordScopeSchema,
  providerId: z.string(),
  providerModelId: z.string(),
  kind: z.enum(modelKindValues),
  isDefault: z.boolean(),
  acceptsImage: z.boolean(),
  acceptsPdf: z.boolean(),
  contextWindow: tokenLimitField,
  maxOutputTokens: tokenLimitField,
});

/** The models of the organisation, as administrators keep them. */
export function modelAdministration(parts: BoxParts): Routes {
  const { database, routes } = parts;
  const models = openModels(database);

  /** Why the catalogue can't hold such a model. */
  const refusalOf = (details: ModelDetails, scope: RecordScope, id?: string): ReadyReply | null => {
    const { providerId, providerModelId, kind, isDefault, acceptsImage, acceptsPdf } = details;
    // On a change or a move the model itself is left out, or it would count as its own duplicate
    // and as a rival default. A new model has no id yet, so it is compared with all.
    const others = models.all().filter((model) => model.id !== id);
    const isSame = (other: ModelDetails) =>
      other.providerId === providerId && other.providerModelId === providerModelId;
    if (!providersOf(database).some((provider) => provider.id === providerId)) return refuse(400, 'unknown_provider');
    if (others.some((other) => isSame(other.details))) return refuse(409, 'duplicate_provider_model');
    if (kind !== 'chat' && (acceptsImage || acceptsPdf)) return refuse(400, 'capability_not_applicable');
    // The remaining rules concern defaults only: a default must be for transcription, lie in the
    // scope of the whole box and be the only one. A second default is refused, not swapped in, so
    // the old one has to give up the flag first.
    if (!isDefault) return null;
    if (kind !== 'transcription') return refuse(400, 'default_unsupported_for_kind');
    if (scope.kind !== 'box') return refuse(400, 'default_model_must_be_shared');
    return others.some((other) => other.details.isDefault) ? refuse(409, 'default_model_conflict') : null;
  };

  return {
    ...grantRoutes(parts, 'models', routes.forAdministrators),

    [`GET /${WIRE_VERSION}/admin/providers`]: routes.forAdministrators(
      { answer: z.object({ providers: z.array(z.object({ id: z.string(), name: z.string() })) }) },
      () => ({ providers: providersOf(database).map(({ id, name }) => ({ id, name })) }),
    ),

    [`GET ${PATH}`]: routes.forAdministrators({ answer: z.object({ models: z.array(modelRecordSchema) }) }, () => ({
      models: models.all().map(recordOf),
    })),

    [`POST ${PATH}`]: routes.forAdministrators(
      { body: modelCreateSchema, answer: modelRecordSchema, status: 201 },
      ({ person, body }) => {
        // Name, enabled and scope belong to the entry itself; what remains in given goes into its
        // details.
        const { name, enabled = true, scope: named, ...given } = body;
        const scope = sharedPlaceFor(database, person, named);
        if (scope instanceof ReadyReply) return scope;
        // Fills whatever the body left out, so that the answer has every field its schema asks
        // for. A body with only a name, a scope and the two provider ids becomes a chat model that
        // isn't the default, takes no images or PDFs and has null limits.
        const details: ModelDetails = {
          ...given,
          description: given.description ?? null,
          kind: given.kind ?? 'chat',
          isDefault: given.isDefault ?? false,
          acceptsImage: given.acceptsImage ?? false,
          acceptsPdf: given.acceptsPdf ?? false,
          contextWindow: given.contextWindow ?? null,
          maxOutputTokens: given.maxOutputTokens ?? null,
          routing: given.routing ?? null,
        };
        // The right side of ?? runs only when there is no refusal, so a refused model is never
        // added.
        return refusalOf(details, scope) ?? recordOf(models.add({ name, enabled, scope, details }, person.id));
      },
    ),

    [`PATCH ${PATH}/{id}`]: routes.forAdministrators(
      { body: modelUpdateSchema, answer: modelRecordSchema },
      ({ params, body }) => {
        const model = models.find(params.id);
        if (!model) return refuse(404, 'not_found');
        const { scope, name = model.name, enabled = model.enabled, ...changes } = body;
        if (scope) return refuse(400, 'scope_move_is_separate');
        // The rules are applied to the merged details, not to the changes alone. A patch of just
        // isDefault: true on a stored chat model is therefore refused with
        // default_unsupported_for_kind.
        const details: ModelDetails = { ...model.details, ...stated(changes) };
        return (
          refusalOf(details, model.scope, model.id) ?? recordOf(models.change(model.id, { name, enabled, details }))
        );
      },
    ),

    [`PUT ${PATH}/{id}/scope`]: routes.forAdministrators(
      { body: scopeChangeSchema, answer: modelRecordSchema },
      ({ person, params, body }) => {
        const model = models.find(params.id);
        if (!model) return refuse(404, 'not_found');
        const scope = sharedPlaceFor(database, person, body.scope);
        if (scope instanceof ReadyReply) return scope;
        // The details stay as they are, but a new scope can break a rule: a default model can't go
        // to a group. The check stands before the move, so a refusal leaves the model where it
        // was.
        const refusal = refusalOf(model.details, scope, model.id);
        if (refusal) return refusal;
        models.move(model.id, scope);
        // The entry was read before the move, so the new scope is laid over it for the answer.
        return recordOf({ ...model, scope });
      },
    ),

    [`DELETE ${PATH}/{id}`]: routes.forAdministrators({ status: 204 }, ({ params }) => {
      const model = models.find(params.id);
      if (!model) return refuse(404, 'not_found');
      models.remove(model.id);
      return undefined;
    }),
  };
}

function recordOf({ id, name, enabled, scope, details }: Entry<ModelDetails>) {
  // Routing is kept in the catalogue but taken out of every record that these routes send; the
  // record schema has no field for it.
  const { routing: _, ...shown } = details;
  return { id, name, enabled, scope, ...shown };
}

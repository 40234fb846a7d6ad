/*
 * Turns the reply to a catalog request into the application's own models, or into a refusal that
 * says why there are none. A reply is judged by outcome, then status, then shape, and the first
 * check that fails picks the sentence. Models kept on disk take the same path, wrapped as a reply
 * with status 200.
 */
import { z } from 'zod';
import type { BoxReply } from '../../../shared/box-reply.ts';
import type { CatalogModel } from '../../../shared/catalog-model.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import { refusal, success } from '../../../shared/result.ts';

/** One row with a junk window must not cost the whole catalog, so an unusable count counts as not given. */
const tokenCount = z
  .unknown()
  .optional()
  .transform((value) => (Number.isSafeInteger(value) && Number(value) > 0 ? Number(value) : null));

/**
 * Id and name must not be empty, and one row that breaks this fails the parse for all. Members not
 * named here are dropped.
 */
const catalogSchema = z.object({
  models: z.array(
    z.object({
      id: z.string().min(1),
      name: z.string().min(1),
      description: z.string().nullish(),
      acceptsImage: z.boolean().nullish(),
      acceptsPdf: z.boolean().nullish(),
      capabilitiesVerifiedAt: z.string().nullish(),
      reasoning: z.boolean().nullish(),
      contextWindow: tokenCount,
      maxOutputTokens: tokenCount,
    }),
  ),
});

export async function readCatalogModels(
  readCatalog: () => Promise<BoxReply>,
): Promise<ChatResult<readonly CatalogModel[]>> {
  const reply = await readCatalog();
  if (reply.outcome === 'unreachable') return refusal('Model catalog is unreachable; the box did not answer');
  if (reply.outcome === 'no_session')
    return refusal('Model catalog needs a session; sign in before starting the engine');
  if (reply.status === 401) return refusal('Model catalog rejected the session; sign in again');
  if (reply.status !== 200) return refusal(`Model catalog answered with status ${reply.status}`);
  const catalog = catalogSchema.safeParse(reply.body);
  if (!catalog.success) return refusal('Model catalog answered with an unexpected shape');
  // Unknown texts become null and unknown abilities false, but the last three members are left out
  // altogether, since spreading `false` adds nothing. A contextWindow of 0, made null by the
  // schema, thus leaves no member behind.
  return success(
    catalog.data.models.map((model) => ({
      id: model.id,
      name: model.name,
      description: model.description ?? null,
      acceptsImage: model.acceptsImage ?? false,
      acceptsPdf: model.acceptsPdf ?? false,
      capabilitiesVerifiedAt: model.capabilitiesVerifiedAt ?? null,
      ...(model.reasoning && { reasoning: true }),
      ...(model.contextWindow !== null && { contextWindow: model.contextWindow }),
      ...(model.maxOutputTokens !== null && { maxOutputTokens: model.maxOutputTokens }),
    })),
  );
}

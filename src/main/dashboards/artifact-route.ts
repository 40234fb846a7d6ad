/*
 * Receives a show_artifact call over the loopback endpoint, checks its shape and size, and hands
 * it to show. Whatever show returns is answered with status 200, refusals included.
 */
import { z } from 'zod';
import { jsonObjectSchema } from '../../contract/canonical-json.ts';
import { MAX_ARTIFACT_BODY_BYTES } from '../../dashboard-spec/vocabulary.ts';
import { answerJson, type Route, untilAbandoned } from '../loopback/loopback-endpoint.ts';
import { chatSessionIdSchema, readPluginCall } from '../tools/endpoint/read-plugin-call.ts';
import type { ShowArtifact } from './show-artifact.ts';

/**
 * A malformed turn becomes null and the call goes on; a wrong value in another field fails the
 * schema. The model may be null but not left out.
 */
const callSchema = z.object({
  sessionID: chatSessionIdSchema,
  directory: z.string().min(1).max(4096),
  model: z.string().min(1).max(256).nullable(),
  args: jsonObjectSchema,
  turn: chatSessionIdSchema.nullable().catch(null),
});

/** Where the model's dashboards arrive. One that has been sent is built to its end, also when its turn is stopped. */
export function createArtifactRoute(show: ShowArtifact): Route {
  const rules = { schema: callSchema, limitBytes: MAX_ARTIFACT_BODY_BYTES, unreadable: 'invalid_artifact_call' };
  return {
    async handle(request, response) {
      const call = await readPluginCall(request, response, rules);
      if (call) answerJson(response, 200, await show({ ...call, abandoned: untilAbandoned(response) }));
    },
  };
}

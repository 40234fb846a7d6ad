/*
 * Takes a posted cell call over the loopback endpoint, has `run` carry it out and answers with its
 * result as JSON. Refusals from `run` also go out with status 200, since they are text for the
 * model.
 */
import { z } from 'zod';
import { jsonObjectSchema } from '../../../contract/canonical-json.ts';
import { CELL_CODE_MAX_CHARS } from '../../../contract/kernel.ts';
import { answerJson, type Route, untilAbandoned } from '../../loopback/loopback-endpoint.ts';
import { chatSessionIdSchema, readPluginCall } from '../endpoint/read-plugin-call.ts';
import type { RunPython } from './run-python.ts';

const MAX_BYTES_PER_CHAR = 4;
const callSchema = z.object({ sessionID: chatSessionIdSchema, args: jsonObjectSchema });
/**
 * The body may hold the longest code at four bytes per character, plus 65,536 bytes for everything
 * else.
 */
const rules = {
  schema: callSchema,
  limitBytes: CELL_CODE_MAX_CHARS * MAX_BYTES_PER_CHAR + 65_536,
  unreadable: 'invalid_kernel_call',
};

/** Where the model's Python cells arrive. */
export function createKernelRoute(run: RunPython): Route {
  return {
    async handle(request, response) {
      const call = await readPluginCall(request, response, rules);
      if (!call) return;
      const abandoned = untilAbandoned(response);
      const answer = await run(call, abandoned);
      // Once the caller has hung up, the result is dropped instead of written to a closed
      // response.
      if (!abandoned.aborted) answerJson(response, 200, answer);
    },
  };
}

/*
 * Reads a tool call from a loopback request, checks it against callSchema and sends back the
 * tool's answer. A tool's refusal also goes out with status 200, its error in the body.
 */
import { z } from 'zod';
import { answerJson, type Route, untilAbandoned } from '../../loopback/loopback-endpoint.ts';
import { chatSessionIdSchema, readPluginCall } from '../endpoint/read-plugin-call.ts';
import type { LibraryTool } from './library-tool.ts';

const MAX_LIBRARY_BODY_BYTES = 16 * 1024;

const callSchema = z.object({
  sessionID: chatSessionIdSchema,
  tool: z.string().max(64),
  step: z.enum(['find', 'take']).optional(),
  args: z.record(z.string(), z.unknown()),
  directory: z.string().min(1).max(4096).optional(),
  asked: z.boolean().optional(),
});

/** Where the agent's tools for the person's files are answered. */
export function createLibraryRoute(answerCall: LibraryTool): Route {
  const rules = { schema: callSchema, limitBytes: MAX_LIBRARY_BODY_BYTES, unreadable: 'invalid_library_call' };
  return {
    async handle(request, response) {
      const call = await readPluginCall(request, response, rules);
      // Without a call the request has already been answered, with 400 for a malformed one, so
      // nothing more is written.
      if (call) answerJson(response, 200, await answerCall({ ...call, signal: untilAbandoned(response) }));
    },
  };
}

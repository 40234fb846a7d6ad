import type { IncomingMessage, ServerResponse } from 'node:http';
import { z } from 'zod';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import { answerJson } from '../../loopback/loopback-endpoint.ts';
import { readLimitedBody } from '../../loopback/read-limited-body.ts';

/** The chat's own session: a subtask calls in its chat's name. */
export const chatSessionIdSchema = z.string().min(1).max(256);

interface PluginCallRules<Call> {
  readonly schema: z.ZodType<Call>;
  readonly limitBytes: number;
  /** The code that a call gets which doesn't fit; without one, the status has to do. */
  readonly unreadable?: string;
}

/** What the engine's plugin has posted, or null: then the response has already said why. */
export async function readPluginCall<Call>(
  request: IncomingMessage,
  response: ServerResponse,
  { schema, limitBytes, unreadable }: PluginCallRules<Call>,
): Promise<Call | null> {
  if (request.method !== 'POST') {
    answerJson(response, 405);
    return null;
  }
  const body = await readLimitedBody(request, response, limitBytes);
  if (!body) return null;
  const call = schema.safeParse(jsonObjectIn(body.toString()));
  if (call.success) return call.data;
  answerJson(response, 400, unreadable && { error: unreadable });
  return null;
}

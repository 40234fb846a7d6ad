import type { IncomingMessage, ServerResponse } from 'node:http';
import { z } from 'zod';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import { answerJson } from '../../loopback/loopback-endpoint.ts';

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
  try {
    const call = schema.safeParse(jsonObjectIn(await readLimitedBody(request, limitBytes)));
    if (call.success) return call.data;
    answerJson(response, 400, unreadable && { error: unreadable });
  } catch (error) {
    if (!(error instanceof BodyTooLarge)) throw error;
    answerJson(response, 413);
  }
  return null;
}

class BodyTooLarge extends Error {}

/** The body as UTF-8 text. Past the limit nothing more is kept, and the sender can still be answered. */
async function readLimitedBody(request: IncomingMessage, limit: number): Promise<string> {
  if (Number(request.headers['content-length']) > limit) throw new BodyTooLarge();
  const pieces: Buffer[] = [];
  let received = 0;
  // Left early, a plain loop would take the connection down, and the answer with it.
  for await (const piece of request.iterator({ destroyOnReturn: false })) {
    received += piece.length;
    if (received > limit) break;
    pieces.push(piece);
  }
  if (received <= limit) return Buffer.concat(pieces).toString();
  // What is left unread would stand in the way of the connection's next request.
  request.resume();
  throw new BodyTooLarge();
}

import type { IncomingMessage, ServerResponse } from 'node:http';
import { answerJson } from './loopback-endpoint.ts';

/** The whole body, or null for a longer one: its sender has been told then. */
export async function readLimitedBody(
  request: IncomingMessage,
  response: ServerResponse,
  limitBytes: number,
): Promise<Buffer | null> {
  const body = await bodyWithin(limitBytes, request);
  if (body) return body;
  // What is left unread would stand in the way of the connection's next request.
  request.resume();
  answerJson(response, 413);
  return null;
}

/** Past the limit nothing more is kept, and the sender can still be answered. */
async function bodyWithin(limitBytes: number, request: IncomingMessage): Promise<Buffer | null> {
  if (Number(request.headers['content-length']) > limitBytes) return null;
  const pieces: Buffer[] = [];
  let received = 0;
  // Left early, a plain loop would take the connection down, and the answer with it.
  for await (const piece of request.iterator({ destroyOnReturn: false })) {
    received += piece.length;
    if (received > limitBytes) return null;
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

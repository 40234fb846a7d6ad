import type { IncomingMessage } from 'node:http';

export class BodyTooLarge extends Error {}

/** The body as UTF-8 text. Past the limit nothing more is kept, and the sender can still be answered. */
export async function readLimitedBody(request: IncomingMessage, limit: number): Promise<string> {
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

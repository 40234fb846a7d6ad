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
    if (received > limit) throw new BodyTooLarge();
    pieces.push(piece);
  }
  return Buffer.concat(pieces).toString();
}

import { timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

const OWN_NAMES = ['127.0.0.1', 'localhost'];

/** The hosts that a request to this machine may name. Any other belongs to a page whose address was made to lead here. */
export function ownHosts({ socket }: IncomingMessage): readonly string[] {
  return OWN_NAMES.map((name) => `${name}:${socket.localPort}`);
}

/** How long it takes tells no more of the secret than its length. */
export function sameSecret(given: string, secret: string): boolean {
  const [one, other] = [Buffer.from(given), Buffer.from(secret)];
  return one.length === other.length && timingSafeEqual(one, other);
}

/*
 * Asks the server who is signed in and takes the account id out of the reply; an unauthenticated
 * session is never asked about, and anything but a 200 with a non-empty string id gives null.
 */
import { asJsonObject } from '../../contract/json-object.ts';
import type { ServerSession } from '../server/connection/server-link.ts';

/** The id of the signed-in person's account, or null whatever went wrong. */
export async function identifyAccount(session: Pick<ServerSession, 'state' | 'request'>): Promise<string | null> {
  if (!session.state().authenticated) return null;
  const reply = await session.request('me');
  return reply.outcome === 'response' && reply.status === 200 ? readAccountId(reply.body) : null;
}

function readAccountId(body: unknown): string | null {
  const { id } = asJsonObject(asJsonObject(body).user);
  return typeof id === 'string' && id !== '' ? id : null;
}

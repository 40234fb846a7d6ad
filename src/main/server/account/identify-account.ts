/*
 * Asks the server who is signed in and reduces the answer to an account id.
 */
import { isJsonObject } from '../../../contract/json-object.ts';
import type { ServerSession } from '../connection/server-link.ts';

/** The id of the signed-in person's account, or null whatever went wrong. */
export async function identifyAccount(session: Pick<ServerSession, 'state' | 'request'>): Promise<string | null> {
  // Without a sign-in no request is made.
  if (!session.state().authenticated) return null;
  const reply = await session.request('me');
  return reply.outcome === 'response' && reply.status === 200 ? readAccountId(reply.body) : null;
}

/**
 * The body is unchecked JSON: a missing user, an id that isn't a string or an empty id all give
 * null.
 */
function readAccountId(body: unknown): string | null {
  const user = isJsonObject(body) ? body.user : null;
  return isJsonObject(user) && typeof user.id === 'string' && user.id !== '' ? user.id : null;
}

/*
 * Finds the account behind a session's token by asking the server, and remembers the answer in the
 * settings beside a digest of the token. That note is used when the server is away, and only for a
 * token with the same digest. A real answer from the server outweighs the note, even when it names
 * nobody.
 */
import { createHash } from 'node:crypto';
import { asJsonObject } from '../../contract/json-object.ts';
import type { BoxReply } from '../../shared/box-reply.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { Logger } from '../log/logger.ts';
import type { ServerSession } from '../server/connection/server-session.ts';
import { answerSoon, isServerAway } from '../server/server-away.ts';
import type { SettingsStore } from '../settings/settings-store.ts';

/**
 * The account of the session, or null whatever went wrong. While the server can't be reached it is the one that the server
 * last named for this very token: the person's chats lie on this device.
 */
export async function identifyOwner(
  session: Pick<ServerSession, 'request' | 'getToken'>,
  settings: SettingsStore,
  logger: Pick<Logger, 'warn'>,
): Promise<string | null> {
  const token = session.getToken();
  if (token === null) return null;
  const noted = notedOwner(token, settings);
  const asked = session.request('me');
  // The wait may be cut short only where there is a noted owner to fall back on. Without one, the
  // request is given its full time.
  const reply = await (noted === null ? asked : answerSoon(asked));
  if (isServerAway(reply)) return noted;
  const account = readAccountId(reply);
  // Nothing is written when the answer is already noted, nor when it names nobody; an earlier note
  // then stays as it was.
  if (account === null || account === noted) return account;
  // A failed write costs only the later fallback. The server has named the account, so it is
  // returned all the same.
  try {
    settings.update({ lastSession: { account, tokenDigest: digestOf(token) } });
  } catch (error) {
    logger.warn(`The owner of the session could not be noted in the settings: ${messageOf(error)}`);
  }
  return account;
}

function notedOwner(token: string, settings: Pick<SettingsStore, 'read'>): string | null {
  const { lastSession } = settings.read();
  return lastSession?.tokenDigest === digestOf(token) ? lastSession.account : null;
}

function readAccountId(reply: BoxReply): string | null {
  if (reply.outcome !== 'response' || reply.status !== 200) return null;
  const { id } = asJsonObject(asJsonObject(reply.body).user);
  return typeof id === 'string' && id !== '' ? id : null;
}

/**
 * The settings keep this digest, so the token itself isn't written there.
 */
function digestOf(token: string): string {
  return createHash('sha256').update(token).digest('hex');
}

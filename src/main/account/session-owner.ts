import { createHash } from 'node:crypto';
import { messageOf } from '../../shared/message-of.ts';
import type { Logger } from '../log/logger.ts';
import type { ServerSession } from '../server/connection/server-session.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { identifyAccount } from './account-seating.ts';

/** The account of the session, which is noted for a start that finds the server away. */
export async function identifyOwner(
  session: Pick<ServerSession, 'state' | 'request' | 'getToken'>,
  settings: SettingsStore,
  logger: Pick<Logger, 'warn'>,
): Promise<string | null> {
  const token = session.getToken();
  const account = await identifyAccount(session);
  if (account === null || token === null || notedOwner(token, settings) === account) return account;
  try {
    settings.update({ lastSession: { account, tokenDigest: digestOf(token) } });
  } catch (error) {
    logger.warn(`The owner of the session could not be noted in the settings: ${messageOf(error)}`);
  }
  return account;
}

/** The account that the server last named for this very token. */
export function notedOwner(token: string | null, settings: Pick<SettingsStore, 'read'>): string | null {
  const { lastSession } = settings.read();
  return token !== null && lastSession?.tokenDigest === digestOf(token) ? lastSession.account : null;
}

function digestOf(token: string): string {
  return createHash('sha256').update(token).digest('hex');
}

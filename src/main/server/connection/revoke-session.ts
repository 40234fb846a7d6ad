import { AUTH_SIGN_OUT_PATH, ORIGIN_HEADER, REQUEST_TIMEOUT_MS } from '../../../contract/box-requests.ts';
import { parseServerAddress, type ServerAddress } from '../../../shared/server-address.ts';
import type { Logger } from '../../log/logger.ts';
import { boxFetch, readNothing } from '../box-fetch.ts';
import type { StoredSession } from './token-store.ts';

const STALE_REVOKE_TIMEOUT_MS = 3000;

/** Ends the session at the server. Never fails: where it could not be ended, the log says so. */
export async function revokeSession(
  address: ServerAddress,
  token: string,
  logger: Logger,
  timeoutMs = REQUEST_TIMEOUT_MS,
): Promise<{ revoked: boolean }> {
  const { origin } = address;
  const answer = await boxFetch(
    { address, getToken: () => token },
    {
      method: 'POST',
      path: AUTH_SIGN_OUT_PATH,
      headers: { [ORIGIN_HEADER]: origin },
      json: {},
      timeoutMs,
    },
    readNothing,
  );
  if (answer.outcome !== 'response') {
    logger.warn(`Sign-out request to ${origin} did not reach the server; the server session may still be valid`);
    return { revoked: false };
  }
  const { ok, status } = answer;
  if (!ok) logger.warn(`Sign-out to ${origin} answered ${status}; the server session may still be valid`);
  return { revoked: ok };
}

/** Ends a session that nobody uses any more at the server that gave it; nobody waits for it. */
export function revokeInBackground({ origin, token }: StoredSession, logger: Logger): void {
  try {
    void revokeSession(parseServerAddress(origin), token, logger, STALE_REVOKE_TIMEOUT_MS);
  } catch {
    logger.warn(`Stored session origin ${origin} is unusable; nothing to revoke`);
  }
}

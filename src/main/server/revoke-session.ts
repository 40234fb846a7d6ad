/*
 * Sends one sign-out request with the session's token and reports whether the server confirmed it.
 * Failures become a log warning and a false result, so callers may leave the promise unawaited.
 */
import {
  AUTH_SIGN_OUT_PATH,
  AUTHORIZATION_HEADER,
  bearer,
  CONTENT_TYPE_JSON,
  EMPTY_JSON_BODY,
  ORIGIN_HEADER,
  REDIRECTS_REFUSED,
  REQUEST_TIMEOUT_MS,
  resolveServerUrl,
} from '../../contract/box-requests.ts';
import type { ServerAddress } from '../../shared/server-address.ts';
import type { Logger } from '../shell/log/logger.ts';

/** Ends the session at the server. Never fails: where it could not be ended, the log says so. */
export async function revokeSession(
  { origin }: ServerAddress,
  token: string,
  logger: Logger,
  timeoutMs = REQUEST_TIMEOUT_MS,
): Promise<{ revoked: boolean }> {
  try {
    const answer = await fetch(resolveServerUrl(origin, AUTH_SIGN_OUT_PATH), {
      method: 'POST',
      headers: {
        [AUTHORIZATION_HEADER]: bearer(token),
        [ORIGIN_HEADER]: origin,
        'content-type': CONTENT_TYPE_JSON,
      },
      body: EMPTY_JSON_BODY,
      redirect: REDIRECTS_REFUSED,
      signal: AbortSignal.timeout(timeoutMs),
    });
    // The status is all that counts, so the unread body is cancelled to release the connection.
    await answer.body?.cancel();
    // True for 200 to 299; other statuses are logged and end in the false result below.
    if (answer.ok) return { revoked: true };
    logger.warn(`Sign-out to ${origin} answered ${answer.status}; the server session may still be valid`);
  } catch {
    // Also reached when the timeout aborts the request, in which case the server may have received
    // it.
    logger.warn(`Sign-out request to ${origin} did not reach the server; the server session may still be valid`);
  }
  return { revoked: false };
}

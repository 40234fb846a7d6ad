/*
 * Makes the signed-out calls that lead to a session: first asking which way in to offer, then
 * trading either a password or a one-time browser code for a token. Both sign-in calls turn an
 * unreachable server or a refusing status into a `SignInAttempt` value, and pass whatever token
 * came back through `received`, so a success carries only a token fit for a header. The token is
 * returned and not stored here.
 */
import {
  AUTH_SIGN_IN_PATH,
  ORIGIN_HEADER,
  RETRY_AFTER_HEADER,
  SET_AUTH_TOKEN_HEADER,
} from '../../../contract/box-requests.ts';
import {
  DESKTOP_SIGN_IN_EXCHANGE_PATH,
  desktopSignInExchangeResponseSchema,
  SIGN_IN_METHODS_PATH,
  signInMethodsResponseSchema,
} from '../../../contract/sign-in.ts';
import type { ServerAddress } from '../../../shared/server-address.ts';
import type { Credentials, SignInFailure, SignInScreen } from '../../../shared/session-state.ts';
import { type BoxSilence, boxFetchSignedOut, readJson, readNothing } from '../box-fetch.ts';

const METHODS_TIMEOUT_MS = 5000;

/** What may stand in a header; anything else would be quoted in the fault that it causes there. */
const SENDABLE_TOKEN = /^[\x21-\x7e]+$/;

/** Asks the server how it lets people in. */
export async function readSignInScreen(address: ServerAddress): Promise<SignInScreen> {
  const request = { path: SIGN_IN_METHODS_PATH, timeoutMs: METHODS_TIMEOUT_MS };
  const answer = await boxFetchSignedOut(address, request, readJson);
  if (answer.outcome === 'unreachable') return 'unknown';
  // A server that doesn't know the question offers passwords only.
  if (answer.status === 404) return 'password';
  // Has to follow the 404 check: a 404 isn't ok either, and would end as 'unknown' instead of
  // 'password'.
  if (!answer.ok) return 'unknown';
  const offer = signInMethodsResponseSchema.safeParse(answer.body);
  if (!offer.success) return 'unknown';
  // One entry decides: ['password', 'yandex'] gives 'yandex', and a valid list without it gives
  // 'password'.
  return offer.data.methods.includes('yandex') ? 'yandex' : 'password';
}

/** The message is for the log alone. */
export type SignInAttempt =
  | { readonly ok: true; readonly token: string }
  | { readonly ok: false; readonly code: SignInFailure; readonly message: string; readonly reason?: string };

export async function signInByPassword(address: ServerAddress, credentials: Credentials): Promise<SignInAttempt> {
  const { origin } = address;
  // The body is left to `readNothing`, because here the token arrives in a response header.
  const answer = await boxFetchSignedOut(
    address,
    {
      method: 'POST',
      path: AUTH_SIGN_IN_PATH,
      headers: { [ORIGIN_HEADER]: origin },
      json: credentials,
    },
    readNothing,
  );
  if (answer.outcome === 'unreachable') return unanswered(answer, `Sign-in request did not reach ${origin}`);
  const { ok, status, headers } = answer;
  if (status === 401) return failed('invalid_credentials', 'Invalid email or password');
  if (status === 429) {
    const seconds = headers.get(RETRY_AFTER_HEADER) ?? 'unknown';
    return failed('rate_limited', `Sign-in was rate limited; retry after ${seconds} seconds`);
  }
  // Catches what the two checks above left over, so a 403 ends as 'login_failed' here, while the
  // code exchange has a code of its own for it.
  if (!ok) return failed('login_failed', `Sign-in failed with status ${status}`);
  return received(
    headers.get(SET_AUTH_TOKEN_HEADER),
    `Sign-in response carried no session token in ${SET_AUTH_TOKEN_HEADER}`,
  );
}

/** Turns the one-time code that the browser brought back into a session. */
export async function exchangeSignInCode(address: ServerAddress, code: string, state: string): Promise<SignInAttempt> {
  const answer = await boxFetchSignedOut(
    address,
    {
      method: 'POST',
      path: DESKTOP_SIGN_IN_EXCHANGE_PATH,
      json: { code, state },
    },
    readJson,
  );
  if (answer.outcome === 'unreachable') {
    return unanswered(answer, `Sign-in code exchange did not reach ${address.origin}`);
  }
  const { ok, status, body } = answer;
  if (status === 403) return failed('sign_in_refused', 'The server refused to sign this account in');
  if (status === 429) return failed('rate_limited', 'Sign-in code exchange was rate limited');
  if (!ok) return failed('login_failed', `Sign-in code exchange failed with status ${status}`);
  // A body that doesn't fit the schema leaves `data` undefined, which `received` turns into
  // 'login_failed' instead of an exception.
  const session = desktopSignInExchangeResponseSchema.safeParse(body);
  return received(session.data?.token, 'Sign-in code exchange carried no session token');
}

function received(token: string | null | undefined, otherwise: string): SignInAttempt {
  // Null, undefined and an empty string fail the first test; 'abc def' or a token with a trailing
  // line break fails the second. The failure message is fixed beforehand and never quotes the
  // token.
  return token && SENDABLE_TOKEN.test(token) ? { ok: true, token } : failed('login_failed', otherwise);
}

/**
 * Keeps `reason` apart from the message, and tells a certificate problem from plain silence.
 */
function unanswered({ certificate, reason }: BoxSilence, message: string): SignInAttempt {
  return { ok: false, code: certificate ? 'certificate_refused' : 'server_unreachable', message, reason };
}

function failed(code: SignInFailure, message: string): SignInAttempt {
  return { ok: false, code, message };
}

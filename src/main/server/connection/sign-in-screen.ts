/*
 * Decides between the password and the Yandex way in by a single signed-out request that is given
 * five seconds. No answer, an error status other than 404 and a body outside the schema all come
 * out as 'unknown'.
 */
import { SIGN_IN_METHODS_PATH, signInMethodsResponseSchema } from '../../../contract/sign-in.ts';
import type { ServerAddress } from '../../../shared/server-address.ts';
import type { SignInScreen } from '../../../shared/session-state.ts';
import { boxFetchSignedOut, readJson } from '../box-fetch.ts';

const METHODS_TIMEOUT_MS = 5000;

/** Asks the server how it lets people in. */
export async function readSignInScreen(address: ServerAddress): Promise<SignInScreen> {
  const request = { path: SIGN_IN_METHODS_PATH, timeoutMs: METHODS_TIMEOUT_MS };
  const answer = await boxFetchSignedOut(address, request, readJson);
  if (answer.outcome === 'unreachable') return 'unknown';
  // A server that doesn't know the question offers passwords only.
  if (answer.status === 404) return 'password';
  if (!answer.ok) return 'unknown';
  const offer = signInMethodsResponseSchema.safeParse(answer.body);
  if (!offer.success) return 'unknown';
  // Yandex takes precedence when the server offers both methods.
  return offer.data.methods.includes('yandex') ? 'yandex' : 'password';
}

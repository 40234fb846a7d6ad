/*
 * Signs in to one server by password and keeps the token in memory, with a copy in the token
 * store. The constructor picks up a stored token, `login` replaces both copies, and `logout` asks
 * for revocation before it drops them. A refused or unanswered login throws a `SignInError` and
 * leaves the earlier token as it was.
 */
import {
  AUTH_SIGN_IN_PATH,
  CONTENT_TYPE_JSON,
  ORIGIN_HEADER,
  REDIRECTS_REFUSED,
  REQUEST_TIMEOUT_MS,
  RETRY_AFTER_HEADER,
  resolveServerUrl,
  SET_AUTH_TOKEN_HEADER,
} from '../../contract/box-requests.ts';
import type { ServerAddress } from '../../shared/server-address.ts';
import type { Credentials } from '../../shared/session-state.ts';
import type { Logger } from '../shell/log/logger.ts';
import { revokeSession } from './revoke-session.ts';
import { SignInError } from './sign-in-error.ts';

/** Where a connection keeps its session token over restarts. */
export interface SessionTokenStore {
  /** Whether the platform can encrypt the token now. */
  readonly persistenceEnabled: boolean;
  /**
   * Null means that there is no session to resume for this origin.
   */
  load(origin: string): string | null;
  save(origin: string, token: string): void;
  clear(): void;
}

/** Holds the session token of one server and makes the calls that bring and end it. */
export class EmbeddedPasswordAuthProvider {
  readonly #address: ServerAddress;
  readonly #tokenStore: SessionTokenStore;
  readonly #logger: Logger;
  #token: string | null;

  constructor(address: ServerAddress, tokenStore: SessionTokenStore, logger: Logger) {
    this.#address = address;
    this.#tokenStore = tokenStore;
    this.#logger = logger;
    // The store is read just this once; afterwards `getToken` answers from memory.
    this.#token = tokenStore.load(address.origin);
  }

  getToken(): string | null {
    return this.#token;
  }

  async login(credentials: Credentials): Promise<void> {
    const answer = await this.#postCredentials(credentials);
    // Only the status and headers matter below, so the unread body is cancelled to release the
    // connection.
    await answer.body?.cancel();
    if (answer.status === 401) throw new SignInError('invalid_credentials', 'Invalid email or password');
    if (answer.status === 429) {
      const seconds = answer.headers.get(RETRY_AFTER_HEADER) ?? 'unknown';
      throw new SignInError('rate_limited', `Sign-in was rate limited; retry after ${seconds} seconds`);
    }
    // Comes after 401 and 429, which aren't ok either and would lose their own codes here.
    if (!answer.ok) throw new SignInError('login_failed', `Sign-in failed with status ${answer.status}`);
    const token = answer.headers.get(SET_AUTH_TOKEN_HEADER);
    if (!token) {
      throw new SignInError('login_failed', `Sign-in response carried no session token in ${SET_AUTH_TOKEN_HEADER}`);
    }
    this.#token = token;
    this.#tokenStore.save(this.#address.origin, token);
  }

  async logout(): Promise<{ revoked: boolean }> {
    const token = this.#token;
    // With no token there is nothing to end on the server, so it counts as revoked without a
    // request.
    const outcome = token === null ? { revoked: true } : await revokeSession(this.#address, token, this.#logger);
    // Runs whether or not `revoked` came back true, so a server that didn't end the session can't
    // keep the person signed in here.
    this.discardSession();
    return outcome;
  }

  /**
   * Forgets the session locally without telling the server; `logout` ends with it too.
   */
  discardSession(): void {
    this.#token = null;
    this.#tokenStore.clear();
  }

  async #postCredentials(credentials: Credentials): Promise<Response> {
    const { origin } = this.#address;
    try {
      return await fetch(resolveServerUrl(origin, AUTH_SIGN_IN_PATH), {
        method: 'POST',
        headers: { 'content-type': CONTENT_TYPE_JSON, [ORIGIN_HEADER]: origin },
        body: JSON.stringify(credentials),
        redirect: REDIRECTS_REFUSED,
        signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
      });
    } catch {
      // Network failures and the timeout land here. An error status doesn't make `fetch` reject,
      // so `login` judges those.
      throw new SignInError('server_unreachable', `Sign-in request did not reach ${origin}`);
    }
  }
}

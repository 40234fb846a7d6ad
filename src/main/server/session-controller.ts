/*
 * Ties sign-in, sign-out and named reads to one server address and reports changes of session to
 * its owner through callbacks. The password provider holds the token; the API client reaches it
 * through callbacks, with which it can also drop the session or ask for a new sign-in. After a
 * login, a logout or such a prompt, the owner gets a state built afresh from the provider and the
 * token store.
 */
import { messageOf } from '../../shared/message-of.ts';
import type { ServerAddress } from '../../shared/server-address.ts';
import type { Credentials, SessionState, SignInResult, SignOutResult } from '../../shared/session-state.ts';
import type { Logger } from '../shell/log/logger.ts';
import { BoxApiClient, type BoxReply, type NamedRead } from './box-api-client.ts';
import { EmbeddedPasswordAuthProvider, type SessionTokenStore } from './embedded-password-auth-provider.ts';
import { SignInError } from './sign-in-error.ts';

export interface SessionControllerDeps {
  readonly address: ServerAddress;
  readonly addressLocked?: boolean;
  readonly tokenStore: SessionTokenStore;
  readonly logger: Logger;
  onLoginRequired(): void;
  onStateChanged(state: SessionState): void;
}

/** One connection's session: who is signed in, and every request made in their name. */
export class SessionController {
  readonly #deps: SessionControllerDeps;
  readonly #auth: EmbeddedPasswordAuthProvider;
  readonly #box: BoxApiClient;

  constructor(deps: SessionControllerDeps) {
    this.#deps = deps;
    this.#auth = new EmbeddedPasswordAuthProvider(deps.address, deps.tokenStore, deps.logger);
    // The token is passed as a getter, not as a value, because it changes with sign-in and
    // sign-out while the client stays the same.
    this.#box = new BoxApiClient(deps.address, deps.logger, {
      getToken: () => this.#auth.getToken(),
      onDiscardToken: () => this.#auth.discardSession(),
      onPromptLogin: () => this.#promptLogin(),
    });
  }

  address(): ServerAddress {
    return this.#deps.address;
  }

  state(): SessionState {
    return {
      authenticated: this.#auth.getToken() !== null,
      persistenceEnabled: this.#deps.tokenStore.persistenceEnabled,
      serverOrigin: this.#deps.address.origin,
      serverAddressLocked: this.#deps.addressLocked ?? false,
    };
  }

  async login(credentials: Credentials): Promise<SignInResult> {
    try {
      await this.#auth.login(credentials);
    } catch (error) {
      // Anything thrown that isn't a SignInError has no code of its own and becomes login_failed.
      // The message goes to the log, and the caller gets just the code.
      const code = error instanceof SignInError ? error.failure : 'login_failed';
      this.#deps.logger.warn(`Sign-in failed (${code}): ${messageOf(error)}`);
      return { ok: false, code };
    }
    this.#deps.onStateChanged(this.state());
    return { ok: true };
  }

  async logout(): Promise<SignOutResult> {
    const { revoked } = await this.#auth.logout();
    // Taken once the logout has finished, so the listener and the caller get the same signed-out
    // snapshot.
    const state = this.state();
    this.#deps.onStateChanged(state);
    return { state, revoked };
  }

  request(name: NamedRead): Promise<BoxReply> {
    return this.#box.request(name);
  }

  #promptLogin(): void {
    this.#deps.logger.warn('Server rejected the session with 401; asking the user to sign in again');
    this.#deps.onLoginRequired();
    this.#deps.onStateChanged(this.state());
  }
}

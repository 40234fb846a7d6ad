/*
 * Holds the token of one server connection and makes the requests that need it. The token lives in
 * a closure variable, loaded once at creation and mirrored in the token store; sign-ins replace
 * it, while a logout or a 401 for the current token clears both. Both ways of signing in run
 * through `establish`, and the authenticated requests through `send`, which also turns the outcome
 * into a reply. Listeners hear of a change only after the token has been changed, so the state
 * they receive is already the new one.
 */
import type { BoxReply } from '../../../shared/box-reply.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { ServerAddress } from '../../../shared/server-address.ts';
import type { AdminRequest, BridgeOperation } from '../../../shared/server-requests.ts';
import type { Credentials, SessionState, SignInResult, SignOutResult } from '../../../shared/session-state.ts';
import type { Logger } from '../../log/logger.ts';
import { type BoxRequest, boxFetch, readJson } from '../box-fetch.ts';
import { adminRequest } from './admin-request.ts';
import { revokeSession } from './revoke-session.ts';
import { exchangeSignInCode, type SignInAttempt, signInByPassword } from './sign-in-requests.ts';

/** What the main process reads for itself; the interface page may not ask for it. */
type MainOperation = 'models' | 'transcriptionModels' | 'clientConfig';

export type NamedRead = BridgeOperation | MainOperation;

/**
 * Doubles as the list of permitted names: `request` takes a name, never a path. The `Record` type
 * demands a path for each `NamedRead`, so a new name without one doesn't compile.
 */
const NAMED_READS: Readonly<Record<NamedRead, string>> = {
  me: '/v1/me',
  connectors: '/v1/connectors',
  presets: '/v1/presets',
  toolDecisions: '/v1/connectors/tool-decisions',
  models: '/v1/models',
  transcriptionModels: '/v1/models?kind=transcription',
  clientConfig: '/v1/client-config',
};

/** One connection's session, and the requests made in the signed-in person's name. */
export interface ServerSession {
  address(): ServerAddress;
  getToken(): string | null;
  state(): SessionState;
  /** The session is gone here as soon as this returns; the promise waits for the server to end it too. */
  logout(): Promise<SignOutResult>;
  request(name: NamedRead): Promise<BoxReply>;
  admin(request: AdminRequest): Promise<BoxReply>;
  get(path: string, timeoutMs: number, signal?: AbortSignal): Promise<BoxReply>;
  post(path: string, timeoutMs: number): Promise<BoxReply>;
  put(path: string, body: unknown, timeoutMs: number): Promise<BoxReply>;
  remove(path: string, timeoutMs: number): Promise<BoxReply>;
  postForm(path: string, form: FormData, timeoutMs: number): Promise<BoxReply>;
  postBytes(
    path: string,
    bytes: Uint8Array,
    headers: Readonly<Record<string, string>>,
    timeoutMs: number,
    signal?: AbortSignal,
  ): Promise<BoxReply>;
}

/** Where one connection keeps its token over restarts. */
export interface SessionTokenStore {
  /**
   * Passed on in the session state, so the interface can tell whether a sign-in outlasts a
   * restart.
   */
  readonly persistenceEnabled: boolean;
  load(origin: string): string | null;
  /**
   * May throw; a sign-in whose token can't be stored then counts as failed.
   */
  save(origin: string, token: string): void;
  clear(): void;
}

export interface ServerSessionDeps {
  readonly address: ServerAddress;
  readonly addressLocked?: boolean;
  readonly tokenStore: SessionTokenStore;
  readonly logger: Logger;
  /** The server doesn't know the person any more, or nobody is signed in. */
  onLoginRequired(): void;
  onStateChanged(state: SessionState): void;
}

/** The session with its sign-ins. Only the server link has it: it counts those under way. */
export interface SigningSession extends ServerSession {
  login(credentials: Credentials): Promise<SignInResult>;
  exchangeCode(code: string, state: string): Promise<SignInResult>;
}

export function createServerSession(deps: ServerSessionDeps): SigningSession {
  const { address, addressLocked = false, tokenStore, logger, onLoginRequired, onStateChanged } = deps;
  // Runs during creation, before the session object exists, and isn't repeated: later changes to
  // the store from elsewhere don't reach this session.
  let token = tokenStore.load(address.origin);

  const state = (): SessionState => ({
    authenticated: token !== null,
    persistenceEnabled: tokenStore.persistenceEnabled,
    serverOrigin: address.origin,
    serverAddressLocked: addressLocked,
  });

  // Memory first, then the store, so requests started from here on find no token even if clearing
  // the store throws.
  const discardToken = () => {
    token = null;
    tokenStore.clear();
  };

  // The default is worked out at the time of the call. After a 401 the caller passes a state with
  // `hasExpired`; for a request made while signed out the plain state is enough.
  const promptLogin = (changed = state()) => {
    logger.warn('Server rejected the session with 401; asking the user to sign in again');
    onLoginRequired();
    onStateChanged(changed);
  };

  // Stores before it adopts: `token` changes only once the save has succeeded, so a failure leaves
  // the session as it was.
  const keepToken = (fresh: string): SignInAttempt => {
    try {
      tokenStore.save(address.origin, fresh);
    } catch (error) {
      // The server has already opened this session, and nobody here will use it, so it is ended
      // there. The sign-in's failure doesn't wait for that.
      void revokeSession(address, fresh, logger);
      return { ok: false, code: 'login_failed', message: `Session token could not be stored: ${messageOf(error)}` };
    }
    token = fresh;
    return { ok: true, token };
  };

  // The common end of both sign-ins. A token that can't be kept takes the same path as a refusal
  // by the server: logged with its message, while the caller gets just the code.
  const establish = async (request: Promise<SignInAttempt>): Promise<SignInResult> => {
    const answered = await request;
    const attempt = answered.ok ? keepToken(answered.token) : answered;
    if (!attempt.ok) {
      const { code, message, reason } = attempt;
      logger.warn(`Sign-in failed (${code}): ${message}`, reason === undefined ? {} : { reason });
      return { ok: false, code };
    }
    onStateChanged(state());
    return { ok: true };
  };

  // A reply comes back for any status, 401 included. Faults in the request itself reject instead,
  // because nothing here catches them.
  const send = async (label: string, request: BoxRequest): Promise<BoxReply> => {
    // Fixed for the whole request. If `old` is sent and a login stores `fresh` meanwhile, a 401
    // finds `old` !== `fresh` and is left alone. Of two parallel requests refused with the same
    // token, only the first prompts, since `token` is null by the second.
    const sent = token;
    const answer = await boxFetch({ address, getToken: () => sent }, request, (response) => {
      // An answer to an earlier session says nothing about the one that has begun since.
      if (response.status === 401 && sent === token) {
        // Must come before the prompt: `state()` on the next line then reports `authenticated:
        // false`, to which `hasExpired` is added.
        discardToken();
        promptLogin({ ...state(), hasExpired: true });
      }
      return readJson(response);
    });
    if (answer.outcome === 'response') return { outcome: 'response', status: answer.status, body: answer.body };
    if (answer.outcome === 'no_session') {
      promptLogin();
      return answer;
    }
    // An abort by the caller's signal is no trouble worth logging; the request's own deadline
    // doesn't set that signal and is logged.
    if (!request.signal?.aborted) {
      logger.warn(`${label} did not reach ${address.origin}`, { reason: answer.reason });
    }
    return { outcome: 'unreachable' };
  };

  return {
    address: () => address,
    getToken: () => token,
    state,
    login: (credentials) => establish(signInByPassword(address, credentials)),
    exchangeCode: (code, state) => establish(exchangeSignInCode(address, code, state)),

    async logout() {
      // The copy is needed for the revocation, as the next line forgets the token.
      const leaving = token;
      discardToken();
      const revocation = leaving === null ? { revoked: true } : revokeSession(address, leaving, logger);
      // Announced before the wait, so a slow or dead server doesn't hold up the signed-out view.
      onStateChanged(state());
      const { revoked } = await revocation;
      // The state is read again after the wait, as a new sign-in may have succeeded in the
      // meantime.
      return { state: state(), revoked };
    },

    // `async` matters here and in `admin`: the name or the parameters are checked while the
    // arguments are built, and a throw there becomes a rejected promise instead of escaping
    // synchronously.
    request: async (name) => send(`Request ${name}`, { path: namedRead(name) }),
    admin: async (request) => send(`Admin request ${request.operation}`, adminRequest(request)),
    get: (path, timeoutMs, signal) => send(`Request to ${path}`, { path, timeoutMs, signal }),
    post: (path, timeoutMs) => send(`Request to ${path}`, { method: 'POST', path, timeoutMs }),
    put: (path, json, timeoutMs) => send(`Request to ${path}`, { method: 'PUT', path, json, timeoutMs }),
    remove: (path, timeoutMs) => send(`Delete ${path}`, { method: 'DELETE', path, timeoutMs }),
    postForm: (path, form, timeoutMs) => send(`Upload to ${path}`, { method: 'POST', path, body: form, timeoutMs }),
    postBytes: (path, bytes, headers, timeoutMs, signal) =>
      send(`Upload to ${path}`, { method: 'POST', path, headers, body: bytes, timeoutMs, signal }),
  };
}

function namedRead(name: NamedRead): string {
  // The type alone doesn't hold at run time. `hasOwn` also turns away inherited names such as
  // `toString`, which a plain index would answer with a function instead of a path.
  if (!Object.hasOwn(NAMED_READS, name)) throw new Error(`Unknown operation: ${name}`);
  return NAMED_READS[name];
}

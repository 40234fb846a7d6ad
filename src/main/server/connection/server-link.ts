import { messageOf } from '../../../shared/message-of.ts';
import { NO_SERVER, plannedAddressChange, type ServerAddress } from '../../../shared/server-address.ts';
import type {
  Credentials,
  ServerCheck,
  ServerSwitch,
  SessionState,
  SignInResult,
  SignInScreen,
} from '../../../shared/session-state.ts';
import { fileTrouble } from '../../data-folder/file-trouble.ts';
import type { Logger } from '../../log/logger.ts';
import { type BrowserSignIn, startBrowserSignIn } from './browser-sign-in.ts';
import { checkServer, type HandshakeKeeper } from './handshake.ts';
import type { ServerSession, SessionTokenStore, SigningSession } from './server-session.ts';
import { readSignInScreen } from './sign-in-requests.ts';
import type { StoredSession, TokenStore } from './token-store.ts';

/** The program's connection to the organisation's server, whose address can change. */
export interface ServerLink {
  session(): ServerSession;
  handshake(): HandshakeKeeper;
  /** Whether the server is there. */
  check(): Promise<ServerCheck>;
  login(credentials: Credentials): Promise<SignInResult>;
  signInScreen(): Promise<SignInScreen>;
  signInWithBrowser(): Promise<SignInResult>;
  cancelBrowserSignIn(): void;
  switchTo(address: string): Promise<ServerSwitch>;
}

const BROWSER_SIGN_IN_TIMEOUT_MS = 10 * 60_000;

/** The talk with one server address. */
export interface Connection {
  readonly session: SigningSession;
  readonly handshake: HandshakeKeeper;
}

export interface ServerLinkDeps {
  readonly initial: ServerAddress;
  /** The address is fixed by the environment. */
  readonly locked: boolean;
  readonly tokens: TokenStore;
  readonly logger: Logger;
  readonly browserSignInTimeoutMs?: number;
  /** What comes of a connection that isn't current any more must change nothing that the person sees. */
  connect(address: ServerAddress, isCurrent: () => boolean, tokenStore: SessionTokenStore): Connection;
  /** Ends a session at its own server; never fails and is never waited for. */
  revoke(stale: StoredSession): void;
  /** Stores the new address; throws when it can't. */
  persist(origin: string): void;
  /** Settles when the account's services have been taken apart. */
  leaveAccount(): Promise<void>;
  switched(state: SessionState): void;
  /** Opens the address in the system's browser; rejects when that can't be done. */
  openBrowser(url: string): Promise<void>;
  bringWindowForward(): void;
}

export function createServerLink(deps: ServerLinkDeps): ServerLink {
  const { locked, tokens, logger, openBrowser, bringWindowForward } = deps;
  const { browserSignInTimeoutMs = BROWSER_SIGN_IN_TIMEOUT_MS } = deps;
  let generation = 0;
  let signingIn = 0;
  let browserSignIn: BrowserSignIn | null = null;
  /** The server is asked every few seconds, and the log told once. */
  let loggedRefusal: string | undefined;

  /** An older connection may neither write nor erase the token file; what reaches it late is ended at its server. */
  const guardedTokens = (isCurrent: () => boolean): SessionTokenStore => ({
    get persistenceEnabled() {
      return tokens.persistenceEnabled;
    },
    load(origin) {
      // Perhaps the settings couldn't be read this time: the session is still good once its server is named again.
      if (origin === NO_SERVER.origin) return null;
      const { token, foreignSession } = tokens.take(origin);
      if (foreignSession) deps.revoke(foreignSession);
      return token;
    },
    save(origin, token) {
      if (isCurrent()) tokens.save(origin, token);
      else deps.revoke({ origin, token });
    },
    clear() {
      if (isCurrent()) tokens.clear();
    },
  });

  const open = (address: ServerAddress): Connection => {
    const opened = ++generation;
    const isCurrent = () => generation === opened;
    return deps.connect(address, isCurrent, guardedTokens(isCurrent));
  };

  let connection = open(deps.initial);

  const whileSigningIn = async <Outcome>(call: () => Promise<Outcome>): Promise<Outcome> => {
    signingIn++;
    try {
      return await call();
    } finally {
      signingIn--;
    }
  };

  const signInWithBrowser = () => {
    if (browserSignIn && !browserSignIn.isOver()) return browserSignIn.result;
    const { session } = connection;
    browserSignIn = startBrowserSignIn({
      address: session.address(),
      timeoutMs: browserSignInTimeoutMs,
      logger,
      open: openBrowser,
      exchange: (code, state) => whileSigningIn(() => session.exchangeCode(code, state)),
      bringWindowForward,
    });
    return browserSignIn.result;
  };

  const check = async () => {
    const address = connection.session.address();
    const answer = await checkServer(address);
    const fault = answer.reachable ? undefined : answer.certificate;
    const refusal = fault && `The certificate of ${address.origin} is refused: ${fault}`;
    if (refusal && refusal !== loggedRefusal) logger.warn(refusal);
    loggedRefusal = refusal;
    return answer;
  };

  const switchTo = async (typed: string): Promise<ServerSwitch> => {
    if (locked) return refused('Адрес задан переменной окружения ORVANTA_SERVER_URL и из окна не меняется.');
    if (signingIn > 0) return refused('Дождитесь окончания входа, потом меняйте сервер.');
    const { session } = connection;
    if (session.state().authenticated) return refused('Сначала выйдите из аккаунта, потом меняйте адрес.');
    const change = plannedAddressChange(session.address(), typed);
    if (change.kind === 'invalid') return refused(change.message);
    if (change.kind === 'unchanged') return { ok: true, switched: false };
    const { origin } = change;
    try {
      deps.persist(origin);
    } catch (error) {
      logger.error(`Failed to store the server address: ${messageOf(error)}`);
      return refused(fileTrouble(error) ?? 'Не удалось сохранить адрес — проверьте права на каталог.');
    }
    browserSignIn?.cancel();
    const accountLeft = deps.leaveAccount();
    connection = open({ origin });
    logger.info(`Server origin changed to ${origin} without a restart`);
    deps.switched(connection.session.state());
    await accountLeft;
    return { ok: true, switched: true };
  };

  return {
    session: () => connection.session,
    handshake: () => connection.handshake,
    check,
    login: (credentials) => whileSigningIn(() => connection.session.login(credentials)),
    signInScreen: () => readSignInScreen(connection.session.address()),
    signInWithBrowser,
    cancelBrowserSignIn: () => browserSignIn?.cancel(),
    switchTo,
  };
}

function refused(message: string): ServerSwitch {
  return { ok: false, message };
}

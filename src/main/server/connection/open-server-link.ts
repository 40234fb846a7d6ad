/*
 * Puts together the main process's connection to its server. The address is settled once from
 * environment, settings and build default, then handed with the token store to the server link,
 * which calls back into `connect` for the first address and again after each switch. Every
 * connection gets an `isCurrent` check, and its listeners pass news on only while that check
 * holds, so a replaced connection falls silent. Storing a new address and telling the rest of the
 * program about it also happen here, through callbacks that the link runs in its own order.
 */
import { join } from 'node:path';
import type { Desktop } from '../../../platform/desktop.ts';
import { recentServersAfterSwitch, resolveServerAddress, type ServerAddress } from '../../../shared/server-address.ts';
import type { SessionState } from '../../../shared/session-state.ts';
import type { Logger } from '../../log/logger.ts';
import type { DesktopEnv } from '../../settings/desktop-env.ts';
import type { SettingsStore } from '../../settings/settings-store.ts';
import { createHandshakeKeeper, type HandshakeKeeper } from './handshake.ts';
import { revokeInBackground } from './revoke-session.ts';
import { type Connection, createServerLink, type ServerLink } from './server-link.ts';
import { createServerSession, type SessionTokenStore } from './server-session.ts';
import { createTokenStore, ENCRYPTION_UNAVAILABLE_MESSAGE, TOKEN_FILE_NAME } from './token-store.ts';

interface SessionListeners {
  /** The server refused the session. */
  onLoginRequired(): void;
  onStateChanged(state: SessionState): void;
}

export interface OpenServerLinkDeps extends SessionListeners {
  readonly desktop: Pick<Desktop, 'application' | 'opener' | 'secrets'>;
  readonly settings: Pick<SettingsStore, 'read' | 'update'>;
  readonly env: DesktopEnv;
  readonly logger: Logger;
  /** Settles once nothing talks to the server any more in the person's name. */
  leaveAccount(): Promise<void>;
  onAddressChanged(): void;
  revealWindow(): void;
}

/** Opens the connection to the server that the environment, the settings or the build names. */
export function openServerLink(deps: OpenServerLinkDeps): ServerLink {
  const { desktop, settings, logger } = deps;
  // The build's address stands in only when the environment object leaves `defaultServerUrl`
  // undefined.
  const { serverUrl: override, defaultServerUrl = import.meta.env.ORVANTA_DEFAULT_SERVER_URL } = deps.env;
  const storedUrl = settings.read().serverUrl;
  const initial = resolveServerAddress({ envUrl: override, storedUrl, defaultUrl: defaultServerUrl });
  logger.info(`Configured server origin: ${initial.origin || 'none yet'}`);

  const tokens = createTokenStore({
    file: join(desktop.application.paths.data, TOKEN_FILE_NAME),
    encryption: desktop.secrets,
    logger,
  });
  if (!tokens.persistenceEnabled) logger.warn(ENCRYPTION_UNAVAILABLE_MESSAGE);

  // An address given by the environment makes `switchTo` refuse before it even looks at what was
  // typed.
  const locked = Boolean(override);
  const link = createServerLink({
    initial,
    locked,
    tokens,
    logger,
    revoke: (stale) => revokeInBackground(stale, logger),
    connect: (address, isCurrent, tokenStore) =>
      connect({ address, addressLocked: locked, isCurrent, tokenStore, listeners: deps, logger }),
    persist(serverUrl) {
      // `link` is already assigned here, because the link calls `persist` only from `switchTo`.
      // The new connection isn't open yet at that moment, so `link.session()` still gives the
      // address being left, which the recent servers need.
      const left = link.session().address();
      const stored = settings.read().recentServers ?? [];
      settings.update({ serverUrl, recentServers: recentServersAfterSwitch(stored, left.origin, serverUrl) });
    },
    leaveAccount: deps.leaveAccount,
    switched(state) {
      deps.onStateChanged(state);
      deps.onAddressChanged();
    },
    openBrowser: (url) => desktop.opener.openAddress(url),
    bringWindowForward: deps.revealWindow,
  });
  return link;
}

interface ConnectInputs {
  readonly address: ServerAddress;
  readonly addressLocked: boolean;
  isCurrent(): boolean;
  readonly tokenStore: SessionTokenStore;
  readonly listeners: SessionListeners;
  readonly logger: Logger;
}

/** Opens the talk with one server; when the program has moved on to another, nothing of it is heard any more. */
function connect({ address, addressLocked, isCurrent, tokenStore, listeners, logger }: ConnectInputs): Connection {
  const handshake = createHandshakeKeeper(address);
  // Not waited for, so the session below exists at once. The answer may arrive after a switch,
  // hence the check before warning about a server that is no longer used.
  void handshake.refresh().then(() => {
    if (isCurrent()) warnOfOtherContract(handshake, logger);
  });
  const session = createServerSession({
    address,
    addressLocked,
    tokenStore,
    logger,
    onLoginRequired() {
      if (isCurrent()) listeners.onLoginRequired();
    },
    onStateChanged(state) {
      if (isCurrent()) listeners.onStateChanged(state);
    },
  });
  return { session, handshake };
}

/**
 * Silent when no handshake result is known and when the contracts match; a box that didn't name
 * its version is logged as `unknown`.
 */
function warnOfOtherContract(handshake: HandshakeKeeper, logger: Logger): void {
  const known = handshake.current();
  if (!known || known.verdict === 'match') return;
  logger.warn(`contract handshake: ${known.verdict} (app ${known.app}, box ${known.box ?? 'unknown'})`);
}

/*
 * Ties a session and a contract handshake to one server address and returns both as a connection.
 * The handshake is asked in the background, so the caller gets the connection without waiting for
 * the server. isCurrent is asked anew at each event, and what arrives after a switch to another
 * server is dropped: neither the warning nor the session's callbacks get through.
 */
import type { ServerAddress } from '../../../shared/server-address.ts';
import type { SessionState } from '../../../shared/session-state.ts';
import type { Logger } from '../../log/logger.ts';
import type { Connection } from './create-server-link.ts';
import { createServerSession, type SessionTokenStore } from './create-server-session.ts';
import { createHandshakeKeeper } from './handshake.ts';
import type { HandshakeKeeper } from './server-link.ts';

export interface ConnectDeps {
  readonly addressLocked: boolean;
  /** The server refused the session. */
  onLoginRequired(): void;
  onStateChanged(state: SessionState): void;
  readonly logger: Logger;
}

/** Opens the talk with one server; when the program has moved on to another, nothing of it is heard any more. */
export function connectToServer(
  { addressLocked, onLoginRequired, onStateChanged, logger }: ConnectDeps,
  address: ServerAddress,
  isCurrent: () => boolean,
  tokenStore: SessionTokenStore,
): Connection {
  const handshake = createHandshakeKeeper(address);
  void handshake.refresh().then(() => {
    // The answer may come after the switch, so the check belongs here and not before the request.
    if (isCurrent()) warnOfOtherContract(handshake, logger);
  });
  const session = createServerSession({
    address,
    addressLocked,
    tokenStore,
    logger,
    onLoginRequired() {
      if (isCurrent()) onLoginRequired();
    },
    onStateChanged(state) {
      if (isCurrent()) onStateChanged(state);
    },
  });
  return { session, handshake };
}

function warnOfOtherContract(handshake: HandshakeKeeper, logger: Logger): void {
  const known = handshake.current();
  // Null means that the server gave no usable answer, which says nothing about its contract.
  if (!known || known.verdict === 'match') return;
  // box is null when the version is missing or unreadable, hence 'unknown'.
  logger.warn(`contract handshake: ${known.verdict} (app ${known.app}, box ${known.box ?? 'unknown'})`);
}

/*
 * Wires a token store into a SessionController for one server address. The store is wrapped on the
 * way: when the controller loads its token and the store also hands over one from another origin,
 * that one is revoked in the background.
 */
import { parseServerAddress, type ServerAddress } from '../../shared/server-address.ts';
import type { SessionState } from '../../shared/session-state.ts';
import type { Logger } from '../shell/log/logger.ts';
import { revokeSession } from './revoke-session.ts';
import { SessionController } from './session-controller.ts';
import { createTokenStore, ENCRYPTION_UNAVAILABLE_MESSAGE, type StringEncryption } from './token-store.ts';

/**
 * Passed in place of revokeSession's default timeout.
 */
const STALE_REVOKE_TIMEOUT_MS = 3000;

export interface OpenSessionInputs {
  readonly address: ServerAddress;
  readonly addressLocked: boolean;
  readonly tokenFile: string;
  readonly encryption: StringEncryption;
  readonly logger: Logger;
  onLoginRequired(): void;
  onStateChanged(state: SessionState): void;
}

/** The session with one server; a token that another server left behind is ended there. */
export function openSession(inputs: OpenSessionInputs): SessionController {
  // The callbacks are taken off the inputs object, so they must not rely on it as this.
  const { address, addressLocked, logger, onLoginRequired, onStateChanged } = inputs;
  const tokens = createTokenStore({ file: inputs.tokenFile, encryption: inputs.encryption, logger });
  if (!tokens.persistenceEnabled) logger.warn(ENCRYPTION_UNAVAILABLE_MESSAGE);
  return new SessionController({
    address,
    addressLocked,
    logger,
    onLoginRequired,
    onStateChanged,
    tokenStore: {
      // A getter, so the controller sees the store's current value and not a copy from
      // construction time.
      get persistenceEnabled() {
        return tokens.persistenceEnabled;
      },
      load(origin) {
        const { token, foreignSession } = tokens.take(origin);
        // Not awaited: load returns its token at once, however long the other server takes.
        if (foreignSession) revokeInBackground(foreignSession.origin, foreignSession.token, logger);
        return token;
      },
      save: tokens.save,
      clear: tokens.clear,
    },
  });
}

/**
 * The catch is for parseServerAddress, which throws on a stored origin it can't read. Failures of
 * the request are handled and logged inside revokeSession, so its promise can be dropped.
 */
function revokeInBackground(origin: string, token: string, logger: Logger): void {
  try {
    void revokeSession(parseServerAddress(origin), token, logger, STALE_REVOKE_TIMEOUT_MS);
  } catch {
    logger.warn(`Stored session origin ${origin} is unusable; nothing to revoke`);
  }
}

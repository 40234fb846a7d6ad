/*
 * Seats the account that is signed in and, when that yields no block although the session is
 * authenticated, tries again after a pause. A failed retry passes through `seatAccount` too and so
 * plans the next one, until a block is there or the session has ended. The one shared state is
 * `retry`, the pending timer.
 */
import { messageOf } from '../../../shared/message-of.ts';
import type { AccountBlock } from '../../server/account-block.ts';
import type { AccountSeat } from '../../server/account-seat.ts';
import type { SessionController } from '../../server/session-controller.ts';
import type { Logger } from '../log/logger.ts';

const ACCOUNT_RETRY_MS = 10_000;

export interface AccountSeating {
  /** Seats the signed-in account; where the server can't say who it is, tries again by itself. */
  seatAccount(): Promise<AccountBlock | null>;
}

export interface AccountSeatingDeps {
  readonly accounts: AccountSeat<AccountBlock>;
  session(): SessionController;
  readonly logger: Logger;
}

export function createAccountSeating({ accounts, session, logger }: AccountSeatingDeps): AccountSeating {
  let retry: NodeJS.Timeout | null = null;

  const seatAccount = async () => {
    // A rejection is logged and becomes null, so it is retried like a seat that gave no block.
    const block = await accounts.seat().catch((error: unknown) => {
      logger.error(`Account block could not be built: ${messageOf(error)}`);
      return null;
    });
    if (!block && session().state().authenticated) retrySeatLater();
    return block;
  };

  const retrySeatLater = () => {
    // Several failed calls in a row share one timer.
    if (retry) return;
    retry = setTimeout(() => void seatAgain(), ACCOUNT_RETRY_MS);
    // The waiting timer alone doesn't keep the process running.
    retry.unref();
  };

  const seatAgain = async () => {
    // Cleared before the attempt; otherwise `retrySeatLater` would take the spent timer for a
    // pending one and plan no more.
    retry = null;
    const block = await seatAccount();
    // A caller of `seatAccount` gets the block, but a retry has no caller, so the engine is
    // started from here.
    await block?.chat.ensureEngine();
  };

  return { seatAccount };
}

/*
 * Answers the sign-in requests from the session controller; signing out also empties the account
 * seat, once before and once after the session ends.
 */
import type { AccountBlock } from '../../server/account-block.ts';
import type { AccountSeat } from '../../server/account-seat.ts';
import { checkServer } from '../../server/handshake.ts';
import type { SessionController } from '../../server/session-controller.ts';
import type { RequestHandlers } from './register-channels.ts';

type AuthHandlers = Pick<RequestHandlers, 'authLogin' | 'authLogout' | 'authState' | 'authCheckServer'>;

export interface AuthNeighbours {
  readonly session: SessionController;
  readonly accounts: AccountSeat<AccountBlock>;
}

export function authHandlers({ session, accounts }: AuthNeighbours): AuthHandlers {
  return {
    authLogin: (credentials) => session.login(credentials),
    async authLogout() {
      // Started but not yet awaited, so the release and the sign-out run side by side.
      const released = accounts.release();
      try {
        return await session.logout();
      } finally {
        // In the finally block, so the seat is emptied even when the sign-out throws.
        await released;
        // Until the token was gone, a late request could seat the leaving person again.
        await accounts.release();
      }
    },
    authState: () => session.state(),
    authCheckServer: () => checkServer(session.address()),
  };
}

import { messageOf } from '../../shared/message-of.ts';
import type { SessionState } from '../../shared/session-state.ts';
import { BrowserUnavailable } from '../browser/browser-refusals.ts';
import type { BrowserTabs } from '../browser/browser-tabs.ts';
import type { Logger } from '../log/logger.ts';
import type { Reporting } from '../reporting/reporting.ts';
import type { ServerLink } from '../server/connection/server-link.ts';
import type { AccountBlock } from './account-block.ts';
import { type AccountSeat, AccountUnknown } from './account-seat.ts';

const ACCOUNT_RETRY_MS = 10_000;

/** Who sits in the seat, as people sign in, leave and come back. */
export interface AccountSeating {
  /** Seats the signed-in account; where the server can't say who it is, tries again by itself. Never fails. */
  seatAccount(): Promise<AccountBlock | null>;
  /** A person has signed in or out, in whatever way. */
  sessionChanged(state: Pick<SessionState, 'authenticated'>): void;
  /** The person leaves, or the program is about to talk to another server: takes apart what runs for the account. */
  leave(): Promise<void>;
  /** For the browser; fails with `BrowserUnavailable`. */
  currentAccountId(): Promise<string>;
  /** The person clicked a notification of that chat. */
  askForTask(accountId: string, sessionID: string): void;
  /** The chat asked for last, once, and only for the account that it belongs to. */
  takeTaskOpen(): string | null;
  /** Looks at the server as the person sees it now; never fails. */
  lookAtBoxState(): Promise<void>;
}

interface AccountSeatingDeps {
  readonly accounts: AccountSeat<AccountBlock>;
  readonly serverLink: Pick<ServerLink, 'session'>;
  readonly reporting: Pick<Reporting, 'bugReports' | 'identifyPerson' | 'sessionLive' | 'signedOut'>;
  readonly browserTabs: Pick<BrowserTabs, 'closeAll' | 'personChanged' | 'retryAccount'>;
  readonly logger: Logger;
}

export function createAccountSeating(deps: AccountSeatingDeps): AccountSeating {
  const { accounts, serverLink, reporting, browserTabs, logger } = deps;
  const isSignedIn = () => serverLink.session().state().authenticated;
  let retry: NodeJS.Timeout | undefined;
  let signOuts = 0;
  let taskOpen: { readonly accountId: string; readonly sessionID: string } | null = null;

  const seatAccount = async () => {
    const block = await accounts.seat().catch((error: unknown) => {
      logger.error(`Account block could not be built: ${messageOf(error)}`);
      return null;
    });
    if (block) {
      void reporting.bugReports.drain();
      browserTabs.retryAccount();
    } else if (isSignedIn()) retrySeatLater();
    return block;
  };

  const retrySeatLater = () => {
    retry ??= setTimeout(() => void seatAgain(), ACCOUNT_RETRY_MS).unref();
  };

  const seatAgain = async () => {
    retry = undefined;
    const block = await seatAccount();
    await block?.chat.ensureEngine();
  };

  return {
    seatAccount,
    sessionChanged({ authenticated }) {
      if (authenticated) {
        // Another person may have signed in over the one who was here, whose chats must not reach the other's account.
        accounts.park();
        browserTabs.personChanged();
        void seatAccount();
        reporting.sessionLive();
        return;
      }
      signOuts += 1;
      // Where the session has only run out, the person finds their pages as they were.
      browserTabs.personChanged();
      reporting.signedOut();
    },
    leave() {
      clearTimeout(retry);
      retry = undefined;
      void browserTabs.closeAll();
      return accounts.release();
    },
    async currentAccountId() {
      const before = signOuts;
      const { userId } = await accounts.ready().catch((error: unknown) => {
        if (error instanceof AccountUnknown) throw new BrowserUnavailable(isSignedIn() ? 'offline' : 'signed-out');
        throw error;
      });
      if (signOuts !== before) throw new BrowserUnavailable('signed-out');
      return userId;
    },
    askForTask(accountId, sessionID) {
      taskOpen = { accountId, sessionID };
    },
    takeTaskOpen() {
      const asked = taskOpen;
      taskOpen = null;
      return asked && asked.accountId === accounts.current()?.userId ? asked.sessionID : null;
    },
    async lookAtBoxState() {
      reporting.identifyPerson();
      await accounts
        .current()
        ?.account.lookAtBoxState()
        .catch((error: unknown) => {
          logger.warn(`The server's state could not be looked at: ${messageOf(error)}`);
        });
    },
  };
}

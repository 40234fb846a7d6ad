import { join } from 'node:path';
import { messageOf } from '../../shared/message-of.ts';
import type { App } from '../app.ts';
import { BrowserUnavailable } from '../browser/browser-unavailable.ts';
import { accountFolder } from '../data-folder/account-paths.ts';
import { AGENT_SITES_FILE } from '../data-folder/agent-sites-file.ts';
import type { Reporting } from '../telemetry/reporting.ts';
import type { AccountBlock } from './account-block.ts';
import { AccountUnknown } from './account-seat.ts';

const ACCOUNT_RETRY_MS = 10_000;

export interface AccountSeating {
  /** Seats the signed-in account; where the server can't say who it is, tries again by itself. Never fails. */
  seatAccount(): Promise<AccountBlock | null>;
  /** Takes the account's services apart before the program talks to another server. */
  leaveServer(): Promise<void>;
  noteSignedOut(): void;
  /** For the browser; fails with `BrowserUnavailable`. Opens the account's list of agent sites. */
  currentAccountId(): Promise<string>;
  /** The person clicked a notification of that chat. */
  askForTask(accountId: string, sessionID: string): void;
  /** The chat asked for last, once, and only for the account that it belongs to. */
  takeTaskOpen(): string | null;
  /** Looks at the server as the person sees it now; never fails. */
  lookAtBoxState(): Promise<void>;
}

type SeatingApp = Pick<App, 'accounts' | 'agentSites' | 'bugReports' | 'desktop' | 'logger' | 'serverLink'>;

export function createAccountSeating(
  app: SeatingApp,
  { identifyPerson }: Pick<Reporting, 'identifyPerson'>,
): AccountSeating {
  const { accounts, logger } = app;
  const isSignedIn = () => app.serverLink?.session().state().authenticated ?? false;
  let retry: NodeJS.Timeout | undefined;
  let signOuts = 0;
  let taskOpen: { readonly accountId: string; readonly sessionID: string } | null = null;

  const seatAccount = async () => {
    const block = await accounts.seat().catch((error: unknown) => {
      logger.error(`Account block could not be built: ${messageOf(error)}`);
      return null;
    });
    if (block) void app.bugReports.drain();
    else if (isSignedIn()) retrySeatLater();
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
    leaveServer() {
      clearTimeout(retry);
      retry = undefined;
      return accounts.release();
    },
    noteSignedOut() {
      signOuts += 1;
    },
    async currentAccountId() {
      const before = signOuts;
      const { userId } = await accounts.ready().catch((error: unknown) => {
        if (error instanceof AccountUnknown) throw new BrowserUnavailable(isSignedIn() ? 'offline' : 'signed-out');
        throw error;
      });
      if (signOuts !== before) throw new BrowserUnavailable('signed-out');
      app.agentSites?.open(join(accountFolder(app.desktop.application.paths.data, userId), AGENT_SITES_FILE));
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
      identifyPerson();
      await accounts
        .current()
        ?.account?.lookAtBoxState?.()
        .catch((error: unknown) => {
          logger.warn(`The server's state could not be looked at: ${messageOf(error)}`);
        });
    },
  };
}

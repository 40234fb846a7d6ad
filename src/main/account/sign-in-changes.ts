import { messageOf } from '../../shared/message-of.ts';
import type { SessionState } from '../../shared/session-state.ts';
import type { App } from '../app.ts';
import type { Reporting } from '../telemetry/reporting.ts';

/** Gives what follows when a person signs in or out, by whatever road. */
export function createSignInChanges(
  app: Pick<App, 'accounts' | 'agentSites' | 'browserTabs' | 'logger' | 'push' | 'seating'>,
  reporting: Pick<Reporting, 'sessionLive' | 'signedOut'>,
): (state: SessionState) => void {
  return (state) => {
    app.push('authStateChanged', state);
    if (state.authenticated) {
      // Another person may have signed in over the one who was here, whose chats must not reach the other's account.
      app.accounts.park();
      app.browserTabs?.retryAccount();
      void app.seating.seatAccount();
      reporting.sessionLive();
      return;
    }
    app.browserTabs?.closeAll().catch((error: unknown) => {
      app.logger.warn(`Browser tabs did not close cleanly: ${messageOf(error)}`);
    });
    app.seating.noteSignedOut();
    app.agentSites?.close();
    reporting.signedOut();
  };
}

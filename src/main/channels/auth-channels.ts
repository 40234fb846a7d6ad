/*
 * Connects the sign-in channels to the server link and its session. Signing in and changing
 * servers go through the link; signing out, the state and the address belong to the current
 * session.
 */
import { recentServers } from '../../shared/server-address.ts';
import type { App } from '../app.ts';
import { checkServer } from '../server/connection/handshake.ts';
import { currentLink, currentSession } from './current-session.ts';
import type { GroupHandlers } from './register-channels.ts';

export function authHandlers(app: Pick<App, 'serverLink' | 'accounts' | 'settings'>): GroupHandlers<'auth'> {
  return {
    authLogin: (credentials) => currentLink(app).login(credentials),
    authSignInScreen: () => currentLink(app).signInScreen(),
    authSignInWithBrowser: () => currentLink(app).signInWithBrowser(),
    authCancelBrowserSignIn: () => app.serverLink?.cancelBrowserSignIn(),
    async authLogout() {
      const session = currentSession(app);
      // The release starts before the logout but is awaited after it, even when the logout throws,
      // so the page gets no answer while the account is still being released.
      const released = app.accounts.release();
      try {
        return await session.logout();
      } finally {
        await released;
      }
    },
    authState: () => currentSession(app).state(),
    authSetServerAddress: (address: unknown) => currentLink(app).switchTo(String(address)),
    authCheckServer: () => checkServer(currentSession(app).address()),
    authRecentServers: () =>
      recentServers(app.settings.read().recentServers ?? [], currentSession(app).address().origin),
  };
}

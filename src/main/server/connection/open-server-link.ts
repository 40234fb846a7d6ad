import { join } from 'node:path';
import { recentServersAfterSwitch, resolveServerAddress } from '../../../shared/server-address.ts';
import type { SessionState } from '../../../shared/session-state.ts';
import type { App } from '../../app.ts';
import type { DesktopEnv } from '../../settings/desktop-env.ts';
import { connectToServer } from './connect-to-server.ts';
import { createServerLink } from './create-server-link.ts';
import { revokeInBackground } from './revoke-session.ts';
import type { ServerLink } from './server-link.ts';
import { createTokenStore, ENCRYPTION_UNAVAILABLE_MESSAGE, TOKEN_FILE_NAME } from './token-store.ts';

/** The organisation's own server, fixed by the build. */
const DEFAULT_SERVER_URL = 'https://orvanta.example.ru';

type LinkedApp = Pick<
  App,
  'accounts' | 'desktop' | 'logger' | 'revealWindow' | 'seating' | 'serverLink' | 'settings' | 'updates'
>;

/** Opens the connection to the server that the environment, the settings or the build names. */
export function openServerLink(
  app: LinkedApp,
  { serverUrl: override, defaultServerUrl = DEFAULT_SERVER_URL }: DesktopEnv,
  onStateChanged: (state: SessionState) => void,
): ServerLink {
  const { desktop, logger, settings, revealWindow } = app;
  const storedUrl = settings.read().serverUrl;
  const initial = resolveServerAddress({ envUrl: override, storedUrl, defaultUrl: defaultServerUrl });
  logger.info(`Configured server origin: ${initial.origin}`);

  const tokens = createTokenStore({
    file: join(desktop.application.paths.data, TOKEN_FILE_NAME),
    encryption: desktop.secrets,
    logger,
  });
  if (!tokens.persistenceEnabled) logger.warn(ENCRYPTION_UNAVAILABLE_MESSAGE);

  const locked = Boolean(override);
  const connecting = {
    addressLocked: locked,
    onLoginRequired() {
      revealWindow();
      app.accounts.park();
    },
    onStateChanged,
    logger,
  };
  return createServerLink({
    initial,
    locked,
    tokens,
    logger,
    revoke: (stale) => revokeInBackground(stale, logger),
    connect: (address, isCurrent, tokenStore) => connectToServer(connecting, address, isCurrent, tokenStore),
    persist(serverUrl) {
      const left = app.serverLink?.session().address() ?? initial;
      const stored = settings.read().recentServers ?? [];
      settings.update({ serverUrl, recentServers: recentServersAfterSwitch(stored, left.origin, serverUrl) });
    },
    leaveAccount: () => app.seating.leaveServer(),
    switched(state) {
      onStateChanged(state);
      app.updates?.addressChanged();
    },
    openBrowser: (url) => desktop.opener.openAddress(url),
    bringWindowForward: revealWindow,
  });
}

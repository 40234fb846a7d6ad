/*
 * Starts, drops and keys connections through the current server session, which is looked up anew
 * for each request.
 */
import type { App } from '../app.ts';
import { dropConnection, keyInput, startConnection, submitKey } from '../server/connector-connection.ts';
import { currentSession } from './current-session.ts';
import type { GroupHandlers } from './register-channels.ts';

/** Connections belong to the session, so they need no seated account. */
export function connectorHandlers(app: Pick<App, 'desktop' | 'serverLink'>): GroupHandlers<'connector'> {
  return {
    connectorConnect(id) {
      // Handed over apart from its session, so post must work without its this.
      const { post } = currentSession(app);
      return startConnection({ post, open: (address) => app.desktop.opener.openAddress(address) }, idOf(id));
    },
    connectorDisconnect: (id) => dropConnection(currentSession(app), idOf(id)),
    connectorSubmitKey: (keys) => submitKey(currentSession(app), keyInput(keys)),
  };
}

/**
 * An id that isn't a string becomes the empty text and is passed on.
 */
const idOf = (value: unknown) => (typeof value === 'string' ? value : '');

/*
 * Passes a named server operation to the current session. A name that isBridgeOperation doesn't
 * recognise throws before any session is asked for.
 */
import { isBridgeOperation } from '../../shared/server-requests.ts';
import type { App } from '../app.ts';
import { currentSession } from './current-session.ts';
import type { GroupHandlers } from './register-channels.ts';

export function apiHandlers(app: Pick<App, 'serverLink'>): GroupHandlers<'api'> {
  return {
    apiRequest(name: unknown) {
      if (!isBridgeOperation(name)) throw new Error('Rejected an operation the renderer may not call');
      return currentSession(app).request(name);
    },
  };
}

/*
 * Passes an admin request on to the current server session once it names an operation as text. The
 * fields are picked out one by one, so others stay behind, and params become an empty record when
 * they are undefined.
 */
import { isJsonObject } from '../../contract/json-object.ts';
import type { AdminRequest } from '../../shared/server-requests.ts';
import type { App } from '../app.ts';
import { currentSession } from './current-session.ts';
import type { GroupHandlers } from './register-channels.ts';

export function adminHandlers(app: Pick<App, 'serverLink'>): GroupHandlers<'admin'> {
  return {
    adminRequest(request: unknown) {
      if (!namesOperation(request)) throw new Error('Rejected an admin request without an operation');
      const { operation, params = {}, query, body, bytes } = request;
      return currentSession(app).admin({ operation, params, query, body, bytes });
    },
  };
}

/** The rest is looked at where the operation is made into an address. */
function namesOperation(request: unknown): request is AdminRequest {
  return isJsonObject(request) && typeof request.operation === 'string';
}

import type { BoxAccess } from '../box-fetch.ts';
import { createTestLog } from '../test-log.ts';
import { createServerSession, type ServerSessionDeps } from './create-server-session.ts';

/** The application's session of somebody who has just signed in to the practice server. */
export function testSession({ address, getToken }: BoxAccess, deps: Partial<ServerSessionDeps> = {}) {
  return createServerSession({
    address,
    tokenStore: { persistenceEnabled: false, load: getToken, save() {}, clear() {} },
    logger: createTestLog().logger,
    onLoginRequired() {},
    onStateChanged() {},
    ...deps,
  });
}

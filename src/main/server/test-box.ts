import type { PrintedAccount } from '../../../stand-ins/box/accounts/first-accounts.ts';
import type { Role } from '../../../stand-ins/box/accounts/sessions.ts';
import type { BoxServer } from '../../../stand-ins/box/box-server.ts';
import { openTestBox } from '../../../stand-ins/box/open-test-box.ts';
import type { ServeBoxOptions } from '../../../stand-ins/box/serve-box.ts';
import type { AdminRequest } from '../../shared/server-requests.ts';
import { type BoxAccess, boxFetch, readJson } from './box-fetch.ts';
import { adminRequest } from './connection/admin-request.ts';
import { createServerSession, type ServerSessionDeps } from './connection/server-session.ts';
import { createTestLog } from './test-log.ts';

export interface TestBox {
  readonly box: BoxServer;
  readonly accounts: readonly PrintedAccount[];
  /** What somebody with that role needs to ask it, having just signed in. */
  signIn(role?: Role): Promise<BoxAccess & { signOut(): void }>;
}

/** The practice server with nothing in it, on a port of its own, until the test is over. */
export async function startTestBox(options: Partial<ServeBoxOptions> = {}): Promise<TestBox> {
  const { box, accounts, tokenOf } = await openTestBox(options);
  return {
    box,
    accounts,
    async signIn(role = 'member') {
      let token: string | null = await tokenOf(role);
      return {
        address: { origin: box.origin },
        getToken: () => token,
        signOut() {
          token = null;
        },
      };
    },
  };
}

/** Does what an administrator does in the application's screens; gives the answer's body. */
export async function administer(admin: BoxAccess, request: AdminRequest): Promise<unknown> {
  const answer = await boxFetch(admin, adminRequest(request), readJson);
  if (answer.outcome === 'response' && answer.ok) return answer.body;
  throw new Error(`${request.operation}: ${JSON.stringify(answer)}`);
}

/** The id of the skill that an administrator adds for everybody. */
export async function addSkill(admin: BoxAccess, name: string, body: object = {}): Promise<string> {
  const skillMd = `---\nname: ${name}\ndescription: Пишет предложения\n---\nПиши коротко.\n`;
  const answer = await administer(admin, {
    operation: 'skillUpload',
    body: { skillMd, references: [], scope: { kind: 'box' }, replace: false, ...body },
  });
  return (answer as { id: string }).id;
}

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

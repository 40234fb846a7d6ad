import type { PrintedAccount } from '../../../stand-ins/box/accounts/first-accounts.ts';
import type { Role } from '../../../stand-ins/box/accounts/sessions.ts';
import type { BoxServer } from '../../../stand-ins/box/box-server.ts';
import { openTestBox } from '../../../stand-ins/box/open-test-box.ts';
import type { ServeBoxOptions } from '../../../stand-ins/box/serve-box.ts';
import type { BoxAccess } from './box-fetch.ts';

export interface TestBox {
  readonly box: BoxServer;
  readonly accounts: readonly PrintedAccount[];
  /** The road to it for somebody with that role, who has just signed in. */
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

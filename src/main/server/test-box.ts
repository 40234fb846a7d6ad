import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { BoxServer } from '../../../stand-ins/box/box-server.ts';
import { type ServeBoxOptions, serveBox } from '../../../stand-ins/box/serve-box.ts';
import type { BoxAccess } from './box-fetch.ts';

type Role = 'member' | 'admin' | 'owner';

export interface TestBox {
  readonly box: BoxServer;
  /** The road to it for somebody with that role, who has just signed in. */
  signIn(role?: Role): Promise<BoxAccess & { signOut(): void }>;
}

/** The practice server with nothing in it, on a port of its own, until the test is over. */
export async function startTestBox(options: Partial<ServeBoxOptions> = {}): Promise<TestBox> {
  const data = mkdtempSync(join(tmpdir(), 'orvanta-box-'));
  let accounts: readonly { readonly email: string; readonly password: string; readonly role: Role }[] = [];
  const box = await serveBox({
    data,
    examples: false,
    onAddress(_, printed) {
      accounts = printed;
    },
    ...options,
  });
  onTestFinished(() => box.close());
  return {
    box,
    async signIn(role = 'member') {
      const { email, password } = accounts.find((account) => account.role === role)!;
      const answer = await fetch(`${box.origin}/api/auth/sign-in/email`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ email, password }),
      });
      let token = answer.headers.get('set-auth-token');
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

import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { PrintedAccount } from './accounts/first-accounts.ts';
import type { Role } from './accounts/sessions.ts';
import type { BoxServer } from './box-server.ts';
import { type ServeBoxOptions, serveBox } from './serve-box.ts';

// biome-ignore lint/suspicious/noExplicitAny: by reading an answer a test says what it expects there.
export type AnyJson = any;

/** Asks for a route such as `GET /v1/skills`; bytes travel as a zip archive. */
export type Ask = (
  route: string,
  body?: unknown,
  headers?: Record<string, string>,
) => Promise<{ readonly status: number; readonly body: AnyJson }>;

/** Enough for a test to see an answer under way. */
const WORD_MS = 5;

/** A box with nothing in it, until the test is over. */
export async function openTestBox(options: Partial<ServeBoxOptions> = {}): Promise<{
  readonly box: BoxServer;
  readonly accounts: readonly PrintedAccount[];
  /** The token of somebody with that role, who has just signed in. There is a manager of a group with examples only. */
  tokenOf(role: Role | 'manager'): Promise<string>;
  signIn(role: Role | 'manager'): Promise<Ask>;
}> {
  let accounts: readonly PrintedAccount[] = [];
  const box = await serveBox({
    data: mkdtempSync(join(tmpdir(), 'orvanta-box-')),
    examples: false,
    manyChats: 0,
    settings: { wordMs: WORD_MS },
    onAddress(_, printed) {
      accounts = printed;
    },
    ...options,
  });
  onTestFinished(() => box.close());
  const tokenOf = async (role: Role | 'manager') => {
    const { email, password } = accounts.find((account) =>
      role === 'manager' ? account.managesGroup : account.role === role,
    )!;
    const answer = await fetch(`${box.origin}/api/auth/sign-in/email`, {
      method: 'POST',
      body: JSON.stringify({ email, password }),
    });
    return answer.headers.get('set-auth-token') ?? '';
  };
  return {
    box,
    accounts,
    tokenOf,
    async signIn(role) {
      const authorization = `Bearer ${await tokenOf(role)}`;
      return async (route, body, headers) => {
        const [method = '', path] = route.split(' ');
        const isBytes = body instanceof Uint8Array;
        const reply = await fetch(`${box.origin}${path}`, {
          method,
          headers: { authorization, 'content-type': isBytes ? 'application/zip' : 'application/json', ...headers },
          ...(body !== undefined && { body: isBytes ? new Uint8Array(body) : JSON.stringify(body) }),
        });
        const bytes = Buffer.from(await reply.arrayBuffer());
        if (bytes.length === 0) return { status: reply.status, body: null };
        const isJson = reply.headers.get('content-type') === 'application/json';
        return { status: reply.status, body: isJson ? JSON.parse(bytes.toString()) : bytes };
      };
    },
  };
}

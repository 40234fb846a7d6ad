import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { PrintedAccount } from '../stand-ins/box/accounts/first-accounts.ts';
import type { BoxServer } from '../stand-ins/box/box-server.ts';
import type { AnyJson } from '../stand-ins/box/open-test-box.ts';
import { type ServeBoxOptions, serveBox } from '../stand-ins/box/serve-box.ts';
import { type LaunchOptions, launchApp, type RunningApp } from './launch-app.ts';

/** A practice server in the test's own process, where the test can make it fail and see what it was asked. */
export interface OwnServer {
  readonly box: BoxServer;
  readonly accounts: readonly PrintedAccount[];
  /** The file with its certificate, when it is a secure one. */
  readonly certificateFile: string;
  /** Asks for a route such as `GET /v1/threads`, as another device of that person does. */
  askAs(account: PrintedAccount | undefined, route: string, body?: object): Promise<AnyJson>;
  /** Starts the program on it. */
  launch(options?: LaunchOptions): Promise<RunningApp>;
  stop(): Promise<void>;
  /** Again on the same data, under the same address. */
  start(): Promise<void>;
  /** Ends it with its data. */
  dispose(): Promise<void>;
}

export async function startOwnServer(options: Partial<ServeBoxOptions> = {}): Promise<OwnServer> {
  const data = mkdtempSync(join(tmpdir(), 'orvanta-box-'));
  let accounts: readonly PrintedAccount[] = [];
  const serve = () =>
    serveBox({
      data,
      examples: false,
      onAddress(_, printed) {
        accounts = printed;
      },
      ...options,
    });
  let box = await serve();
  async function send(route: string, body?: object, headers: object = {}): Promise<Response> {
    const [method = '', path] = route.split(' ');
    const answer = await fetch(`${box.origin}${path}`, {
      method,
      headers: { 'content-type': 'application/json', ...headers },
      ...(body && { body: JSON.stringify(body) }),
    });
    if (!answer.ok) throw new Error(`${route}: ${answer.status} ${await answer.text()}`);
    return answer;
  }
  return {
    get box() {
      return box;
    },
    get accounts() {
      return accounts;
    },
    async askAs(account, route, body) {
      const signedIn = await send('POST /api/auth/sign-in/email', account);
      const authorization = `Bearer ${signedIn.headers.get('set-auth-token')}`;
      return (await send(route, body, { authorization })).json();
    },
    certificateFile: join(data, 'certificate.pem'),
    launch: (app = {}) => launchApp({ ...app, env: { ...app.env, ORVANTA_SERVER_URL: box.origin } }),
    stop: () => box.close(),
    async start() {
      box = await serve();
    },
    async dispose() {
      await box.close();
      rmSync(data, { recursive: true, force: true });
    },
  };
}

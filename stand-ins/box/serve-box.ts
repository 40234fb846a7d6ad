import { get as getPlainly } from 'node:http';
import { get as getSecurely } from 'node:https';
import { json } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import type { Certificate } from '../local-server.ts';
import type { PrintedAccount } from './accounts/first-accounts.ts';
import { openBoxFolder } from './box-folder.ts';
import type { ApplicationSettings } from './box-parts.ts';
import { type BoxServer, HEALTH_PATH, startBoxServer } from './box-server.ts';

const TAKEN_PORT_RETRY_MS = 300;
/** A box that is just ending still holds its port but answers no more. */
const TRIES_BEFORE_ANOTHER_PORT = 3;
const HEALTH_TIMEOUT_MS = 1000;

export interface ServeBoxOptions {
  readonly data: string;
  /** Without one, the box keeps the port it had. */
  readonly port?: number;
  /** Over https, with a certificate that it makes itself and keeps as "certificate.pem" in the data folder. */
  readonly secure?: boolean;
  /** Whether there is something to try out in it from the first start. */
  readonly examples?: boolean;
  /** Besides these, so many chats of two other computers. */
  readonly manyChats?: number;
  /** And so many sales, to make dashboards of. */
  readonly manySales?: number;
  /** And so many people. */
  readonly manyPeople?: number;
  /** Whether every program of this machine may make it fail and read what it was asked, over its control route. */
  readonly control?: boolean;
  /** May be changed while the box runs. */
  readonly settings?: ApplicationSettings;
  /** Told where the box answers, also when another process serves it. */
  onAddress?(address: string, accounts: readonly PrintedAccount[]): void;
}

/** While another box of this folder answers, this one stands by, and takes over when the other ends. */
export async function serveBox(options: ServeBoxOptions): Promise<BoxServer> {
  const { data, port, secure = false, settings = {}, control = false, onAddress } = options;
  const { examples = true, manyChats = 0, manySales = 0, manyPeople = 0 } = options;
  const folder = await openBoxFolder(data, examples);
  const certificate = secure ? folder.certificate() : null;
  let told = '';
  const tell = (address: string) => {
    if (address !== told) onAddress?.(address, folder.accounts());
    told = address;
  };
  for (let unanswered = 0; ; await pause(TAKEN_PORT_RETRY_MS)) {
    const wanted = port ?? folder.port();
    const address = `${secure ? 'https' : 'http'}://127.0.0.1:${wanted}`;
    if (wanted !== 0 && (await boxAt(address, certificate)) === folder.id) {
      tell(address);
      unanswered = 0;
      continue;
    }
    const server = await unlessTaken(
      startBoxServer({
        folder,
        port: wanted,
        certificate,
        settings,
        examples,
        manyChats,
        manySales,
        manyPeople,
        control,
      }),
    );
    if (server) {
      if (server.port !== wanted) folder.keepPort(server.port);
      tell(server.origin);
      return server;
    }
    if (++unanswered < TRIES_BEFORE_ANOTHER_PORT) continue;
    if (port !== undefined) throw new Error(`Port ${port} is taken by another program.`);
    folder.keepPort(0);
  }
}

async function unlessTaken(starting: Promise<BoxServer>): Promise<BoxServer | null> {
  try {
    return await starting;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return null;
    throw error;
  }
}

/** The id of the box that answers there, if one does. */
async function boxAt(address: string, certificate: Certificate | null): Promise<unknown> {
  const options = { agent: false, signal: AbortSignal.timeout(HEALTH_TIMEOUT_MS) };
  const url = `${address}${HEALTH_PATH}`;
  try {
    const answer = await new Promise<NodeJS.ReadableStream>((resolve, reject) => {
      const request = certificate
        ? getSecurely(url, { ...options, ca: certificate.cert }, resolve)
        : getPlainly(url, options, resolve);
      request.on('error', reject);
    });
    return ((await json(answer)) as { box?: unknown }).box;
  } catch {
    return null;
  }
}

import { randomBytes, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { pipeline } from 'node:stream';
import { createListeners, type Dispose } from '../../listeners.ts';
import { ADDRESS_CLOSED, faultOf } from './connection-fault.ts';
import { forwardRequests, MAX_HEADER_BYTES } from './forward-requests.ts';
import { hostOf } from './way.ts';
import type { WebNetwork } from './web-network.ts';

interface WebProxyNeeds {
  readonly network: WebNetwork;
  /** Asked for every IP address of every host that is connected to. */
  readonly mayConnect: (ip: string) => boolean;
  readonly onRefused: (host: string) => void;
}

/** The only way from web pages into the network: a proxy that connects to what they may reach, and to nothing else. */
export interface WebProxy {
  /** On the loopback interface. */
  readonly port: number;
  readonly user: string;
  readonly password: string;
  /** Whether the last one who asked had the password, and is still there. */
  readonly isKnown: boolean;
  onKnown(listener: () => void): Dispose;
  /** For a look of the program's own at a server, by the same rules. */
  connect(host: string, port: number): Promise<Socket>;
  /**
   * Why the last connection to the address's host failed, by Chromium's name for it, which itself only learns that the
   * proxy had none to offer. Null when it didn't fail.
   */
  reasonOfFailure(address: string): string | null;
  end(): void;
}

const USER = 'pages';
const CHALLENGE = 'Basic realm="pages"';

export async function startWebProxy({ network, mayConnect, onRefused }: WebProxyNeeds): Promise<WebProxy> {
  const password = randomBytes(32).toString('hex');
  const hasPassword = createSecretCheck(password);
  const knownChanges = createListeners();
  let isKnown = false;
  const know = (next: boolean) => {
    if (isKnown === next) return next;
    isKnown = next;
    knownChanges.tell();
    return next;
  };
  const isOurs = (asked: IncomingMessage) => know(hasPassword(asked));
  const failures = createFailureNotes(onRefused);
  /** Who asks for a tunnel doesn't say what goes through it; the port tells it well enough for the system's rules. */
  const connect = (place: string) => {
    const address = new URL(`${place.endsWith(':80') ? 'http' : 'https'}://${place}`);
    return failures.noted(address, network.connect(address, mayConnect));
  };
  const forward = forwardRequests((address) => failures.noted(address, network.connectForRequest(address, mayConnect)));

  const server = createServer({ maxHeaderSize: MAX_HEADER_BYTES, insecureHTTPParser: true }, (asked, answer) => {
    if (isOurs(asked)) return void forward(asked, answer);
    answer.writeHead(407, { 'Proxy-Authenticate': CHALLENGE });
    answer.end();
  });
  // Chromium keeps connections at hand before it has something to ask, and uploads take their time.
  Object.assign(server, { headersTimeout: 0, requestTimeout: 0, keepAliveTimeout: 0 });
  server.on('connect', (asked: IncomingMessage, client: Socket, head: Buffer) => {
    const refuse = (...lines: string[]) => client.end([...lines, 'Content-Length: 0', '', ''].join('\r\n'));
    if (!isOurs(asked)) return void refuse('HTTP/1.1 407 Who asks?', `Proxy-Authenticate: ${CHALLENGE}`);
    const openTunnel = async () => {
      const site = await connect(asked.url ?? '');
      client.write('HTTP/1.1 200 Connected\r\n\r\n');
      site.write(head);
      pipeline(client, site, client, () => {});
      // Chromium never ends one direction alone, and some servers wait for ever once it has gone.
      client.once('end', () => site.destroySoon());
    };
    openTunnel().catch(() => refuse('HTTP/1.1 502 No connection'));
  });
  server.on('clientError', (_error, client) => client.destroy());
  const clients = new Set<Socket>();
  server.on('connection', (client: Socket) => {
    clients.add(client);
    client.on('error', () => client.destroy());
    client.once('close', () => {
      clients.delete(client);
      // Chromium may have lost the process that knows the password, and the next one would ask nobody for it.
      if (clients.size === 0) know(false);
    });
  });

  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    port: (server.address() as AddressInfo).port,
    user: USER,
    password,
    get isKnown() {
      return isKnown;
    },
    onKnown: knownChanges.add,
    connect: (host, port) => connect(`${host.includes(':') ? `[${host}]` : host}:${port}`),
    reasonOfFailure: failures.reason,
    end() {
      server.close();
      for (const client of clients) client.destroy();
    },
  };
}

function createSecretCheck(password: string): (asked: IncomingMessage) => boolean {
  const wanted = Buffer.from(`Basic ${Buffer.from(`${USER}:${password}`).toString('base64')}`);
  return ({ headers }) => {
    const given = Buffer.from(headers['proxy-authorization'] ?? '');
    return given.length === wanted.length && timingSafeEqual(given, wanted);
  };
}

const MAX_FAILURES_KNOWN = 500;

function createFailureNotes(onRefused: (host: string) => void) {
  const reasons = new Map<string, string>();
  return {
    async noted<Connected>(address: URL, connecting: Promise<Connected>): Promise<Connected> {
      try {
        const connected = await connecting;
        reasons.delete(address.host);
        return connected;
      } catch (error) {
        const { reason } = faultOf(error);
        if (reasons.size >= MAX_FAILURES_KNOWN) reasons.clear();
        reasons.set(address.host, reason);
        if (reason === ADDRESS_CLOSED) onRefused(hostOf(address));
        throw error;
      }
    },
    reason: (address: string) => (URL.canParse(address) ? (reasons.get(new URL(address).host) ?? null) : null),
  };
}

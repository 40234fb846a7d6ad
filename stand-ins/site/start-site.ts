/*
 * Starts the site on two servers, http and https, that share one request listener and one set of
 * witnesses. Ordinary requests are noted in `asked` and go to `answerOf`; upgrades become
 * WebSockets, either for a witness or for an echo. Both servers must be listening before the site
 * object is built, because its addresses contain their ports. Whoever starts the site has to close
 * it.
 */
import { createServer, type RequestListener } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo, Server } from 'node:net';
import { networkInterfaces } from 'node:os';
import type { Duplex } from 'node:stream';
import { createLocalCertificate } from '../local-certificate.ts';
import { answerOf } from './answers.ts';
import type { Site } from './site.ts';
import { acceptWebSocket } from './web-socket.ts';
import { createWitnesses, WITNESS_PATH } from './witnesses.ts';

export interface SiteOptions {
  /** Free ones where none are named. */
  readonly ports?: { readonly plain: number; readonly secure: number };
  /** Whether its pages tell what they are asked. */
  readonly witnessed?: boolean;
}

export async function startSite({ ports, witnessed = true }: SiteOptions = {}): Promise<Site> {
  const host = outsideAddress();
  const { witnesses, call } = createWitnesses();
  const asked: string[] = [];
  // Upgraded sockets no longer belong to the http server, so `closeAllConnections` doesn't reach
  // them. They are kept here for `close` to destroy.
  const talks = new Set<Duplex>();
  const listener: RequestListener = (request, response) => {
    asked.push(`${request.method} ${request.url}`);
    answerOf({ site, request, response }).catch((error: unknown) => {
      console.error(`${request.method} ${request.url} failed:`, error);
      response.destroy();
    });
  };
  const plain = createServer(listener);
  const secure = createSecureServer(createLocalCertificate(host), listener);
  for (const server of [plain, secure]) {
    server.on('upgrade', (request, socket) => {
      talks.add(socket);
      socket.on('close', () => talks.delete(socket));
      if (request.url?.startsWith(WITNESS_PATH)) return call(request, socket);
      // The echo: each text goes back through the `send` that this same call returns. It is set by
      // the time a text arrives, since data events come later.
      const send = acceptWebSocket(request, socket, (text) => send(text));
    });
  }
  const port = await listen(plain, host, ports?.plain ?? 0);
  const securePort = await listen(secure, host, ports?.secure ?? 0);
  const site: Site = {
    host,
    port,
    origin: `http://${host}:${port}`,
    // IPv4 written as IPv6 leads to the same socket, and needs no name that somebody would have to look up.
    other: new URL(`http://[::ffff:${host}]:${port}`).origin,
    secure: `https://${host}:${securePort}`,
    asked,
    witnessed,
    ...witnesses,
    renewCertificate() {
      secure.setSecureContext(createLocalCertificate(host));
      // A spare connection that the browser has never used doesn't count as idle, and would go on with the old one.
      secure.closeAllConnections();
    },
    async close() {
      // Closing comes first, so that no new connections are taken while the open ones are cut. The
      // promises are awaited last: they settle only when the connections have ended.
      const closed = [plain, secure].map((server) => new Promise((done) => server.close(done)));
      for (const server of [plain, secure]) server.closeAllConnections();
      for (const socket of talks) socket.destroy();
      await Promise.all(closed);
    },
  };
  return site;
}

function outsideAddress(): string {
  // Addresses that begin with 169.254 are link-local ones, which a device gives itself when no
  // network assigns it any.
  const found = Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .find(({ family, internal, address }) => family === 'IPv4' && !internal && !address.startsWith('169.254.'));
  if (found) return found.address;
  throw new Error('This machine has no address but its own: join a network, or add one to a network device.');
}

async function listen(server: Server, host: string, port: number): Promise<number> {
  // A port that is already taken is reported as an event, not thrown, so it has to be turned into
  // a rejection. Port 0 lets the system choose, and the real number is read afterwards.
  await new Promise<void>((listening, failed) => {
    server.once('error', failed);
    server.listen(port, host, listening);
  });
  return (server.address() as AddressInfo).port;
}

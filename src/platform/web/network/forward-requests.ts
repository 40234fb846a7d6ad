import { Agent, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { pipeline } from 'node:stream';
import { credentialsFor } from './way.ts';
import type { Connection } from './web-network.ts';

/** Sites are let ask with more than Node takes by itself. */
export const MAX_HEADER_BYTES = 1024 * 1024;

/** Carries one request after the other, as long as they come over one connection and go to one host. */
interface Lane extends Connection {
  readonly host: string;
  readonly agent: Agent;
}

/** Answers requests over HTTP without encryption by what their host answers, and cuts them where there is none. */
export function forwardRequests(connect: (address: URL) => Promise<Connection>) {
  const lanes = new WeakMap<Socket, Lane>();
  const laneOf = async (client: Socket, address: URL): Promise<Lane> => {
    const { host } = address;
    const before = lanes.get(client);
    if (before?.host === host && !before.socket.destroyed) return before;
    if (before) before.agent.destroy();
    else client.once('close', () => lanes.get(client)?.agent.destroy());
    const connection = await connect(address);
    const agent = new Agent({ keepAlive: true, maxSockets: 1 });
    agent.createConnection = () => connection.socket;
    const lane = { ...connection, host, agent };
    lanes.set(client, lane);
    if (client.destroyed) agent.destroy();
    return lane;
  };
  return async (asked: IncomingMessage, answer: ServerResponse): Promise<void> => {
    const { socket: client, url = '' } = asked;
    try {
      const address = new URL(url);
      if (address.protocol === 'http:') passOn(asked, answer, address, await laneOf(client, address));
      else client.destroy();
    } catch {
      // Any answer would count as the site's own page.
      client.destroy();
    }
  };
}

function passOn(asked: IncomingMessage, answer: ServerResponse, address: URL, { proxy, agent, socket }: Lane): void {
  const onward = request({
    method: asked.method,
    path: proxy ? address.href : `${address.pathname}${address.search}`,
    agent,
    headers: [...withoutNeighbours(asked.rawHeaders), ...Object.entries(proxy ? credentialsFor(proxy) : {}).flat()],
    insecureHTTPParser: true,
    maxHeaderSize: MAX_HEADER_BYTES,
  });
  const cut = () => {
    onward.destroy();
    if (!answer.writableFinished) asked.socket.destroy();
  };
  onward.on('error', cut);
  onward.once('response', (response) => {
    answer.sendDate = false;
    try {
      answer.writeHead(response.statusCode ?? 502, response.statusMessage, withoutNeighbours(response.rawHeaders));
    } catch {
      // Node reads answers that it doesn't write, such as one with the status 042.
      cut();
      return;
    }
    // What ends before its time must not look whole.
    pipeline(response, answer, (error) => error && cut());
  });
  answer.once('close', () => {
    if (!answer.writableFinished) {
      onward.destroy();
    } else if (!asked.complete) {
      // Chromium reads the answer only once it has sent everything, also what the site no longer waits for.
      asked.unpipe(onward);
      asked.resume();
      socket.destroy();
    }
  });
  asked.on('error', cut);
  asked.pipe(onward);
}

const BETWEEN_NEIGHBOURS = /^(connection|keep-alive|proxy-.*)$/i;

function withoutNeighbours(headers: readonly string[]): string[] {
  return headers.flatMap((name, place) =>
    place % 2 === 0 && !BETWEEN_NEIGHBOURS.test(name) ? [name, headers[place + 1] ?? ''] : [],
  );
}

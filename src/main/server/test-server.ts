import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { onTestFinished } from 'vitest';
import type { ServerAddress } from '../../shared/server-address.ts';

export interface SeenRequest {
  /** Method and target, for example `GET /v1/me`. */
  readonly line: string;
  readonly headers: IncomingHttpHeaders;
  readonly body: string;
}

export interface TestAnswer {
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
  /** Text goes as it is, anything else as JSON. */
  readonly body?: unknown;
  /** The answer begins but never ends. */
  readonly hangs?: boolean;
}

/** A server that answers as the test says, until the test is over. */
export async function serve(answer: (request: SeenRequest) => TestAnswer | Promise<TestAnswer>) {
  const seen: SeenRequest[] = [];
  const respond = async (request: IncomingMessage, response: ServerResponse) => {
    const { method, url, headers } = request;
    const received = { line: `${method} ${url}`, headers, body: await text(request) };
    seen.push(received);
    const reply = await answer(received);
    response.writeHead(reply.status ?? 200, reply.headers);
    const body = typeof reply.body === 'string' ? reply.body : JSON.stringify(reply.body ?? null);
    if (reply.hangs) response.write(body);
    else response.end(body);
  };
  const server = createServer((request, response) => void respond(request, response));
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const close = () => {
    server.close();
    server.closeAllConnections();
  };
  onTestFinished(close);
  const { port } = server.address() as AddressInfo;
  const address: ServerAddress = { origin: `http://127.0.0.1:${port}` };
  return { address, seen, close };
}

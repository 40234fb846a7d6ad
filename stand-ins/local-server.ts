import { createServer, type IncomingMessage, type OutgoingHttpHeaders, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

const LOOPBACK = '127.0.0.1';
/** A prompt carries its attached files as text. */
const MAX_BODY_BYTES = 256 * 1024 * 1024;

export interface Call {
  readonly request: IncomingMessage;
  /** The `{name}` segments of the route's path. */
  readonly params: Readonly<Record<string, string>>;
  readonly query: URLSearchParams;
  readonly body: unknown;
}

export interface Reply {
  readonly status: number;
  readonly body?: unknown;
  readonly headers?: OutgoingHttpHeaders;
}

/** Takes the response over and writes to it for as long as it likes. */
export type Stream = (response: ServerResponse) => void;

/** Keyed by method and path, for example `GET /session/{id}`; the first that fits answers. */
export type Routes = Readonly<Record<string, (call: Call) => Reply | Stream | Promise<Reply>>>;

export interface LocalServer {
  readonly port: number;
  readonly origin: string;
  close(): Promise<void>;
}

interface LocalServerOptions {
  readonly port: number;
  readonly routes: Routes;
  /** Asked before every route; a reply refuses the request. */
  readonly guard?: (request: IncomingMessage) => Reply | null;
}

/** A JSON server that only programs of this machine reach, and no web page of another origin. */
export async function startLocalServer({ port, routes, guard }: LocalServerOptions): Promise<LocalServer> {
  const table = Object.entries(routes).map(([route, answer]) => {
    const [method, path = ''] = route.split(' ');
    return { method, path: new RegExp(`^${path.replace(/\{(\w+)\}/g, '(?<$1>[^/]+)')}$`), answer };
  });

  const answer = async (request: IncomingMessage): Promise<Reply | Stream> => {
    const host = request.headers.host ?? '';
    const { origin = `http://${host}` } = request.headers;
    if (!hosts.has(host) || origin !== `http://${host}`) return { status: 403, body: { error: 'forbidden' } };
    const refusal = guard?.(request);
    if (refusal) return refusal;
    const url = new URL(request.url ?? '/', `http://${host}`);
    for (const { method, path, answer } of table) {
      const match = method === request.method && path.exec(url.pathname);
      if (!match) continue;
      const body = await readJson(request);
      if (!body.ok) return { status: 400, body: { error: 'invalid_request', message: body.reason } };
      return answer({ request, params: { ...match.groups }, query: url.searchParams, body: body.value });
    }
    return { status: 404, body: { error: 'not_found' } };
  };

  const server = createServer((request, response) => {
    answer(request)
      .catch((error: unknown): Reply => {
        console.error(`${request.method} ${request.url} failed:`, error);
        return { status: 500, body: { error: 'internal' } };
      })
      .then((reply) => (typeof reply === 'function' ? reply(response) : send(response, reply)))
      .catch((error: unknown) => response.destroy(error instanceof Error ? error : undefined));
  });
  await new Promise<void>((listening, failed) => {
    server.once('error', failed);
    server.listen(port, LOOPBACK, listening);
  });
  const { port: taken } = server.address() as AddressInfo;
  const hosts = new Set([`${LOOPBACK}:${taken}`, `localhost:${taken}`]);
  return {
    port: taken,
    origin: `http://${LOOPBACK}:${taken}`,
    close: () =>
      new Promise((closed) => {
        server.close(() => closed());
        server.closeAllConnections();
      }),
  };
}

function send(response: ServerResponse, { status, body, headers }: Reply): void {
  const text = body === undefined ? undefined : JSON.stringify(body);
  response.writeHead(status, { ...(text !== undefined && { 'content-type': 'application/json' }), ...headers });
  response.end(text);
}

type JsonBody = { readonly ok: true; readonly value: unknown } | { readonly ok: false; readonly reason: string };

async function readJson(request: IncomingMessage): Promise<JsonBody> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of request as AsyncIterable<Buffer>) {
    size += piece.length;
    if (size > MAX_BODY_BYTES) return { ok: false, reason: 'The body is too large' };
    pieces.push(piece);
  }
  if (size === 0) return { ok: true, value: undefined };
  try {
    return { ok: true, value: JSON.parse(Buffer.concat(pieces).toString()) };
  } catch {
    return { ok: false, reason: 'The body is not JSON' };
  }
}

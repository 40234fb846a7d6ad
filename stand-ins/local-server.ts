import { createServer, type IncomingMessage, type OutgoingHttpHeaders, type ServerResponse } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';

const LOOPBACK = '127.0.0.1';
/** A prompt carries its attached files as text. */
const BODY_LIMIT_BYTES = 256 * 1024 * 1024;
/** Requests of every other type carry bytes. */
const JSON_TYPES = /^(application\/json|text\/plain)\b/;

export interface Call {
  readonly request: IncomingMessage;
  /** The `{name}` segments of the route's path. */
  readonly params: Readonly<Record<string, string>>;
  readonly query: URLSearchParams;
  /** The value of a JSON body, the `Buffer` of any other; undefined when there is none. */
  readonly body: unknown;
}

export interface Reply {
  readonly status: number;
  readonly body?: unknown;
  /** Sent as it stands, in place of a JSON body. */
  readonly raw?: string | Uint8Array;
  readonly headers?: OutgoingHttpHeaders;
}

/** A request that has arrived whole, whether or not it has a route. */
export type Question = Pick<Call, 'request' | 'body'>;

/** Takes the response over and writes to it for as long as it likes. */
export type Stream = (response: ServerResponse) => void;

/** Keyed by method and path, for example `GET /session/{id}`; the first that fits answers. */
export type Routes = Readonly<Record<string, (call: Call) => Reply | Stream | Promise<Reply | Stream>>>;

/** In PEM form. */
export interface Certificate {
  readonly key: string;
  readonly cert: string;
}

export interface LocalServer {
  readonly port: number;
  readonly origin: string;
  close(): Promise<void>;
}

interface LocalServerOptions {
  readonly port: number;
  readonly routes: Routes;
  /** Asked before every route; what it gives is the answer, and null lets the request pass. */
  readonly guard?: (request: IncomingMessage) => Reply | null;
  /** Stands around every exchange: it sees the question, and gives what `answer` gives or something else. */
  readonly around?: (question: Question, answer: () => Promise<Reply | Stream>) => Promise<Reply | Stream>;
  /** Makes it an https server. */
  readonly certificate?: Certificate | null;
  /** A larger body is refused. */
  readonly bodyLimitBytes?: number;
}

/** Whether a request fits a route such as `GET /session/{id}` or `* /v1/*`: its `{name}` segments, or null. */
export function routeMatcher(route: string): (request: IncomingMessage) => Readonly<Record<string, string>> | null {
  const [method, path = ''] = route.split(' ');
  const pattern = new RegExp(`^${path.replaceAll('*', '.*').replace(/\{(\w+)\}/g, '(?<$1>[^/]+)')}$`);
  return (request) => {
    const match = (method === '*' || method === request.method) && pattern.exec(request.url?.split('?', 1)[0] ?? '');
    return match ? { ...match.groups } : null;
  };
}

/** A JSON server that only programs of this machine reach, and no web page of another origin. */
export async function startLocalServer(options: LocalServerOptions): Promise<LocalServer> {
  const { port, routes, guard, around = (_, answer) => answer(), certificate } = options;
  const { bodyLimitBytes = BODY_LIMIT_BYTES } = options;
  const scheme = certificate ? 'https' : 'http';
  const table = Object.entries(routes).map(([route, answer]) => ({ match: routeMatcher(route), answer }));

  const answer = async (request: IncomingMessage): Promise<Reply | Stream> => {
    const host = request.headers.host ?? '';
    const { origin = `${scheme}://${host}` } = request.headers;
    if (!hosts.has(host) || origin !== `${scheme}://${host}`) return { status: 403, body: { error: 'forbidden' } };
    const refusal = guard?.(request);
    if (refusal) return refusal;
    const read = await readBody(request, bodyLimitBytes);
    const question: Question = { request, body: read.ok ? read.value : undefined };
    return around(question, async () =>
      read.ok ? answerByRoute(question).catch((error: unknown): Reply => fault(request, error)) : read.refusal,
    );
  };

  const answerByRoute = async ({ request, body }: Question): Promise<Reply | Stream> => {
    for (const { match, answer } of table) {
      const params = match(request);
      if (!params) continue;
      const { searchParams: query } = new URL(request.url ?? '/', `${scheme}://${LOOPBACK}`);
      return answer({ request, params, query, body });
    }
    return { status: 404, body: { error: 'not_found' } };
  };

  const listener = (request: IncomingMessage, response: ServerResponse) => {
    answer(request)
      .catch((error: unknown) => fault(request, error))
      .then((reply) => (typeof reply === 'function' ? reply(response) : send(response, reply)))
      .catch((error: unknown) => response.destroy(error instanceof Error ? error : undefined));
  };
  const server = certificate ? createSecureServer(certificate, listener) : createServer(listener);
  await new Promise<void>((listening, failed) => {
    server.once('error', failed);
    server.listen(port, LOOPBACK, listening);
  });
  const { port: taken } = server.address() as AddressInfo;
  const hosts = new Set([`${LOOPBACK}:${taken}`, `localhost:${taken}`]);
  return {
    port: taken,
    origin: `${scheme}://${LOOPBACK}:${taken}`,
    close: () =>
      new Promise((closed) => {
        server.close(() => closed());
        server.closeAllConnections();
      }),
  };
}

/** The query may hold a one-time secret. */
function fault({ method, url }: IncomingMessage, error: unknown): Reply {
  console.error(`${method} ${url?.split('?', 1)} failed:`, error);
  return { status: 500, body: { error: 'internal' } };
}

function send(response: ServerResponse, { status, body, raw = asJson(body), headers }: Reply): void {
  response.writeHead(status, { ...(raw !== undefined && { 'content-type': 'application/json' }), ...headers });
  response.end(raw);
}

const asJson = (body: unknown) => (body === undefined ? undefined : JSON.stringify(body));

type Body = { readonly ok: true; readonly value: unknown } | { readonly ok: false; readonly refusal: Reply };

async function readBody(request: IncomingMessage, limitBytes: number): Promise<Body> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of request as AsyncIterable<Buffer>) {
    size += piece.length;
    // The rest is taken in, too: whoever is still sending when the connection ends never reads the answer.
    if (size <= limitBytes) pieces.push(piece);
  }
  if (size > limitBytes) return { ok: false, refusal: { status: 413, body: { error: 'payload_too_large' } } };
  if (size === 0) return { ok: true, value: undefined };
  const bytes = Buffer.concat(pieces);
  if (!JSON_TYPES.test(request.headers['content-type'] ?? 'application/json')) return { ok: true, value: bytes };
  try {
    return { ok: true, value: JSON.parse(bytes.toString()) };
  } catch {
    return {
      ok: false,
      refusal: { status: 400, body: { error: 'invalid_request', message: 'The body is not JSON' } },
    };
  }
}

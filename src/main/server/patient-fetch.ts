import { type IncomingMessage, request as plainRequest } from 'node:http';
import { request as secureRequest } from 'node:https';
import { Readable } from 'node:stream';

const CONNECTION_TIMEOUT_MS = 10_000;
const DEAD_PEER_PROBE_MS = 30_000;
const STATUSES_WITHOUT_BODY: ReadonlySet<number> = new Set([204, 205, 304]);

/**
 * Like `fetch` with redirects refused. That one gives up after five minutes without a word; here only the signal ends
 * the wait, and a server that has gone without saying so.
 */
export async function patientFetch(url: string, { signal, ...init }: RequestInit): Promise<Response> {
  const asked = new Request(url, init);
  const body = Buffer.from(await asked.arrayBuffer());
  const answer = await send(asked, body, signal);
  const { statusCode: status = 0, headers } = answer;
  if (status >= 300 && status < 400 && headers.location !== undefined) {
    answer.destroy();
    throw new Error('unexpected redirect');
  }
  const content = STATUSES_WITHOUT_BODY.has(status) ? null : (Readable.toWeb(answer) as ReadableStream<Uint8Array>);
  return new Response(content, {
    status,
    headers: Object.entries(headers).map(([name, value]): [string, string] => [name, String(value)]),
  });
}

function send({ url, method, headers }: Request, body: Buffer, signal: AbortSignal | null | undefined) {
  const secure = url.startsWith('https:');
  const open = secure ? secureRequest : plainRequest;
  return new Promise<IncomingMessage>((answered, failed) => {
    const exchange = open(url, {
      method,
      headers: Object.fromEntries(headers),
      // A connection of its own: none that the server is about to close.
      agent: false,
      ...(signal && { signal }),
    });
    const giveUp = () =>
      exchange.destroy(
        Object.assign(new Error(`No connection within ${CONNECTION_TIMEOUT_MS} ms`), { syscall: 'connect' }),
      );
    const timer = setTimeout(giveUp, CONNECTION_TIMEOUT_MS).unref();
    exchange.on('socket', (socket) => socket.once(secure ? 'secureConnect' : 'connect', () => clearTimeout(timer)));
    exchange.on('close', () => clearTimeout(timer));
    exchange.on('response', answered);
    exchange.on('error', failed);
    exchange.setSocketKeepAlive(true, DEAD_PEER_PROBE_MS);
    exchange.end(body);
  });
}

import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import { buffer } from 'node:stream/consumers';
import { AUTHORIZATION_HEADER, bearer } from '../../../contract/box-requests.ts';
import { CLIENT_VERSION_HEADER } from '../../../contract/client-config.ts';
import { messageOf } from '../../../shared/message-of.ts';

const FORWARDED_TO_BOX = [
  'content-type',
  'accept',
  'accept-language',
  'mcp-session-id',
  'mcp-protocol-version',
  'last-event-id',
];
const FORWARDED_TO_ENGINE = ['content-type', 'cache-control', 'mcp-session-id', 'mcp-protocol-version'];
const REDACTED = '<redacted>';

/** Shorter than servers keep a connection open: a request on one that is just being closed would be lost. */
const UNUSED_CONNECTION_MS = 4000;
const DEAD_PEER_PROBE_MS = 30_000;

export interface GatewayRequest {
  readonly method: string;
  /** As the engine sent them. */
  readonly headers: IncomingMessage['headersDistinct'];
  readonly body: Buffer;
  readonly token: string;
}

export type GatewayRefusal =
  | { readonly reason: 'no_session' | 'box_refused_session' }
  | { readonly reason: 'box_unreachable' | 'stream_broken'; readonly detail: string };

type PassedHeaders = Readonly<Record<string, string>>;

export interface WholeAnswer {
  readonly status: number;
  readonly headers: PassedHeaders;
  readonly body: Buffer;
}

export interface GatewayClient {
  /** The answer as soon as it begins; a refusal when it never does, or when the server doesn't know the session. */
  ask(request: GatewayRequest, signal: AbortSignal): Promise<IncomingMessage | GatewayRefusal>;
  askWhole(request: GatewayRequest, signal: AbortSignal): Promise<WholeAnswer | GatewayRefusal>;
}

/**
 * Asks the server's connectors. Not with `fetch`, which gives up after five minutes without a word: tool calls
 * and event streams take longer. Redirects are not followed, so the token reaches no other address.
 */
export function createGatewayClient(address: string, clientVersion: string | undefined): GatewayClient {
  const url = new URL(address);
  const { Agent, request: open } = url.protocol === 'https:' ? https : http;
  const agent = new Agent({ keepAlive: true, timeout: UNUSED_CONNECTION_MS });

  const headersOf = ({ headers, token }: GatewayRequest) => ({
    ...Object.fromEntries(
      FORWARDED_TO_BOX.flatMap((name) => {
        const values = headers[name] ?? [];
        return values.length === 1 ? [[name, values[0]]] : [];
      }),
    ),
    [AUTHORIZATION_HEADER]: bearer(token),
    ...(clientVersion && { [CLIENT_VERSION_HEADER]: clientVersion }),
  });

  const send = (request: GatewayRequest, signal: AbortSignal) =>
    new Promise<IncomingMessage>((resolve, reject) => {
      const { method, body } = request;
      const exchange = open(url, { agent, method, headers: headersOf(request), signal });
      exchange.on('response', resolve);
      exchange.on('error', reject);
      exchange.setSocketKeepAlive(true, DEAD_PEER_PROBE_MS);
      exchange.end(body.length > 0 ? body : undefined);
    });

  const ask: GatewayClient['ask'] = async (request, signal) => {
    try {
      const answer = await send(request, signal);
      if (answer.statusCode !== 401) return answer;
      answer.destroy();
      return { reason: 'box_refused_session' };
    } catch (error) {
      return { reason: 'box_unreachable', detail: failureText(error, request.token) };
    }
  };

  return {
    ask,
    async askWhole(request, signal) {
      const answer = await ask(request, signal);
      if ('reason' in answer) return answer;
      try {
        return { status: answer.statusCode!, headers: headersForEngine(answer), body: await buffer(answer) };
      } catch (error) {
        return { reason: 'stream_broken', detail: failureText(error, request.token) };
      }
    },
  };
}

export function headersForEngine({ headers }: IncomingMessage): PassedHeaders {
  const passed = FORWARDED_TO_ENGINE.filter((name) => headers[name] !== undefined);
  return Object.fromEntries(passed.map((name) => [name, String(headers[name])]));
}

export function describeRefusal(refusal: GatewayRefusal): string {
  return 'detail' in refusal ? `${refusal.reason}: ${refusal.detail}` : refusal.reason;
}

/** What went wrong, in words that don't give the token away. */
export function failureText(error: unknown, token: string): string {
  const origin = (error instanceof Error && error.cause) || error;
  // A name with several addresses, none of which answers, gives a fault without a message.
  const text = messageOf(origin) || String((origin as NodeJS.ErrnoException).code);
  return text.replaceAll(token, REDACTED);
}

import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import type { Logger } from '../../log/logger.ts';
import { answerJson, type Route } from '../../loopback/loopback-endpoint.ts';
import { readLimitedBody } from '../../loopback/read-limited-body.ts';
import { isPassingRefusal } from '../../server/box-fetch.ts';
import { EventSplice } from './event-splice.ts';
import {
  createGatewayClient,
  describeRefusal,
  failureText,
  type GatewayRefusal,
  headersForEngine,
} from './gateway-client.ts';
import { createToolsListRelay, ListChangeNotices, toolsListRequestId } from './tools-list-relay.ts';

const WITHOUT_BODY: ReadonlySet<string> = new Set(['GET', 'HEAD']);
const NO_BODY = Buffer.alloc(0);
const BODY_LIMIT_BYTES = 32 * 1024 * 1024;

export interface GatewayRelayDeps {
  /** The session token, or null while there is none. */
  getToken(): string | null;
  /** Where the organisation's server offers the person's connectors. */
  readonly gatewayUrl: string;
  readonly clientVersion?: string | undefined;
  /** How long the engine waits for the first page of the tools. */
  readonly toolsListDeadlineMs?: number | undefined;
  /** Told of the tools, each time that the engine is given them. */
  onToolsList?(tools: readonly unknown[]): void;
  /** Told with each answer to the engine whether the server gave it: without one, the engine goes without connectors. */
  onServed?(isServed: boolean): void;
  /** Told of everything that the relay refused, and why. */
  onRefusal?(text: string): void;
  readonly log?: Logger | undefined;
}

export interface GatewayRelay extends Route {
  /** Gives up what goes on without the engine's waiting for it. */
  dispose(): void;
}

/**
 * Leads the engine to the person's connectors on the server. The engine reads its configuration only when it starts; the
 * relay adds the session token of the moment, so a new one needs no new engine.
 */
export function createGatewayRelay(deps: GatewayRelayDeps): GatewayRelay {
  const { getToken, gatewayUrl, clientVersion, onServed, onRefusal } = deps;
  const client = createGatewayClient(gatewayUrl, clientVersion);
  const notices = new ListChangeNotices();

  const refuse = (response: ServerResponse, refusal: GatewayRefusal) => {
    onServed?.(false);
    onRefusal?.(describeRefusal(refusal));
    if (response.headersSent) response.end();
    else answerJson(response, 503, { error: 'gateway_unavailable', reason: refusal.reason });
  };
  const toolsLists = createToolsListRelay({ ...deps, client, notices, refuse });

  const passOn = async (answer: IncomingMessage, response: ServerResponse, standing: boolean) => {
    onServed?.(!isPassingRefusal(answer.statusCode!));
    response.writeHead(answer.statusCode!, headersForEngine(answer));
    // An event stream may have nothing to say for a long time; the engine is told at once that it stands.
    response.flushHeaders();
    if (!standing) return pipeline(answer, response, { end: false });
    const splice = new EventSplice();
    response.once('close', () => notices.removeStream(splice));
    notices.addStream(splice);
    return pipeline(answer, splice, response, { end: false });
  };

  return {
    async handle(request, response) {
      const engineGone = new AbortController();
      response.once('close', () => engineGone.abort(new Error('The engine hung up')));
      const token = getToken();
      if (!token) return refuse(response, { reason: 'no_session' });

      const { method = 'GET', headersDistinct: headers } = request;
      const body = WITHOUT_BODY.has(method) ? NO_BODY : await readLimitedBody(request, response, BODY_LIMIT_BYTES);
      if (!body) return onRefusal?.('body_too_large');
      const asked = { method, headers, body, token };
      const listId = toolsListRequestId(body);
      if (listId !== null) return toolsLists.relay(asked, listId, response);

      const answer = await client.ask(asked, engineGone.signal);
      if ('reason' in answer) return refuse(response, answer);
      try {
        await passOn(answer, response, method === 'GET' && isEventStream(answer));
      } catch (error) {
        if (!engineGone.signal.aborted) onRefusal?.(`stream_broken: ${failureText(error, token)}`);
      }
      response.end();
    },
    dispose: toolsLists.dispose,
  };
}

function isEventStream({ statusCode, headers }: IncomingMessage): boolean {
  return statusCode === 200 && headers['content-type']?.includes('text/event-stream') === true;
}

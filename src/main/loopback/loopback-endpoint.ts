import type { IncomingMessage, ServerResponse } from 'node:http';
import { CONTENT_TYPE_JSON } from '../../contract/box-requests.ts';

/** Carries the secret of every request to the endpoint. */
export const TOKEN_SECRET_HEADER = 'x-orvanta-token-secret';

/** Answers one path of the endpoint; a rejection is a fault, never a refusal. */
export interface Route {
  handle(request: IncomingMessage, response: ServerResponse): Promise<void>;
}

/**
 * The only door by which an account's engine reaches the application. Every address is filled, also where its route
 * isn't there. A secret opens its own paths only, and lives as long as the endpoint.
 */
export interface LoopbackEndpoint {
  /** Gives the session token of the organisation's server. */
  readonly url: string;
  readonly mcpUrl: string;
  readonly hubUrl: string;
  readonly browserUrl: string;
  readonly artifactUrl: string;
  readonly libraryUrl: string;
  readonly kernelUrl: string;
  readonly tasksUrl: string;
  readonly contextUrl: string;
  readonly skillsUrl: string;
  readonly secret: string;
  readonly mcpSecret: string;
  readonly hubSecret: string;
  /** Opens the routes of the application's own tools. */
  readonly browserSecret: string;
  close(): Promise<void>;
}

/** Without a body, the status says it all. */
export function answerJson(response: ServerResponse, status: number, body?: unknown): void {
  if (body === undefined) {
    response.writeHead(status).end();
    return;
  }
  response.writeHead(status, { 'content-type': CONTENT_TYPE_JSON, 'cache-control': 'no-store' });
  response.end(JSON.stringify(body));
}

/** Aborts when the caller hangs up: the answer isn't wanted any more. */
export function untilAbandoned(response: ServerResponse): AbortSignal {
  const abandoned = new AbortController();
  response.once('close', () => {
    if (!response.writableFinished) abandoned.abort();
  });
  return abandoned.signal;
}

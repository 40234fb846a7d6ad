/*
 * Ends a response in one call, with a bare status or with JSON that caches may not store.
 */
import type { ServerResponse } from 'node:http';
import { CONTENT_TYPE_JSON } from '../../../contract/box-requests.ts';

/** Without a body, the status says it all. */
export function answerJson(response: ServerResponse, status: number, body?: unknown): void {
  // Only `undefined` means no body; `null` is sent as JSON.
  if (body === undefined) {
    response.writeHead(status).end();
    return;
  }
  response.writeHead(status, { 'content-type': CONTENT_TYPE_JSON, 'cache-control': 'no-store' });
  response.end(JSON.stringify(body));
}

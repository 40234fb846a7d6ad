/*
 * Keeps a short list of the requests put to the model and serves it over a route of the box.
 * Noting a request and reading the list meet only in the one recent list that createModelRequests
 * closes over.
 */
import type { IncomingHttpHeaders } from 'node:http';
import { z } from 'zod';
import type { Routes } from '../../local-server.ts';
import { hashSecret, tokenOf } from '../accounts/sessions.ts';
import type { RouteMaker } from '../checked-routes.ts';
import { createRecentList } from '../request-list.ts';
import type { ChatRequest } from './chat-request.ts';

const MOST_REQUESTS = 50;

export interface ModelRequest {
  /** Tells sessions apart without opening them. */
  readonly tokenHash: string;
  readonly body: ChatRequest;
}

export interface ModelRequests {
  /** The latest, oldest first. */
  list(): readonly ModelRequest[];
  note(headers: IncomingHttpHeaders, body: ChatRequest): void;
}

export function createModelRequests(): ModelRequests {
  const noted = createRecentList<ModelRequest>(MOST_REQUESTS);
  return {
    list: noted.all,
    // The token is hashed first, so an entry carries the hash in its place. The size is what the
    // header claims, and a missing header counts as 0.
    note: (headers, body) =>
      noted.add(
        { tokenHash: hashSecret(tokenOf(headers.authorization)), body },
        Number(headers['content-length'] ?? 0),
      ),
  };
}

/** What the model was asked, for whoever may control the box. */
export const modelRequestRoutes = (routes: RouteMaker, requests: ModelRequests): Routes => ({
  'GET /stand/model-requests': routes.forAnybody({ answer: z.object({ requests: z.array(z.unknown()) }) }, () => ({
    requests: [...requests.list()],
  })),
});

import type { ServerResponse } from 'node:http';
import type { Stream } from '../../local-server.ts';
import { identifier } from '../conversations/identifier.ts';

/** The application expects something at least every ten seconds. */
const SIGN_OF_LIFE_MS = 8000;

export interface EventFeed {
  publish(directory: string, type: string, properties: Readonly<Record<string, unknown>>): void;
  readonly subscribe: Stream;
  dispose(): void;
}

export function createEventFeed(): EventFeed {
  const listeners = new Set<ServerResponse>();
  const frame = (type: string, properties: object, place: object = {}) =>
    `data: ${JSON.stringify({ ...place, payload: { id: identifier('evt'), type, properties } })}\n\n`;
  const signOfLife = setInterval(() => {
    for (const listener of listeners) listener.write(frame('server.heartbeat', {}));
  }, SIGN_OF_LIFE_MS);

  return {
    publish(directory, type, properties) {
      const text = frame(type, properties, { directory });
      for (const listener of listeners) listener.write(text);
    },
    subscribe(response) {
      response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-cache' });
      response.write(frame('server.connected', {}));
      listeners.add(response);
      response.once('close', () => listeners.delete(response));
    },
    dispose: () => clearInterval(signOfLife),
  };
}

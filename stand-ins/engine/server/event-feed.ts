import type { ServerResponse } from 'node:http';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import type { Stream } from '../../local-server.ts';
import { identifier } from '../conversations/identifier.ts';
import type { EventProperties, EventType } from './engine-events.ts';

/** The application expects something at least every ten seconds. */
const SIGN_OF_LIFE_MS = 8000;

export interface FeedEvent {
  readonly id: string;
  readonly type: string;
  readonly properties: JsonObject;
}

/** Everything that happens, told in order to the application and to the plugins. */
export interface EventFeed {
  /** `directory` is the conversation's folder. */
  publish<Type extends EventType>(directory: string, type: Type, properties: EventProperties<Type>): void;
  listen(listener: (event: FeedEvent) => void): void;
  readonly subscribe: Stream;
  dispose(): void;
}

export function createEventFeed(): EventFeed {
  const subscribers = new Set<ServerResponse>();
  const listeners: ((event: FeedEvent) => void)[] = [];
  const send = (payload: FeedEvent, place: object = {}) => {
    const frame = `data: ${JSON.stringify({ ...place, payload })}\n\n`;
    for (const subscriber of subscribers) subscriber.write(frame);
  };
  const event = (type: string, properties: JsonObject = {}): FeedEvent => ({
    id: identifier('evt'),
    type,
    properties,
  });
  const signOfLife = setInterval(() => send(event('server.heartbeat')), SIGN_OF_LIFE_MS);

  return {
    publish(directory, type, properties) {
      const published = event(type, properties);
      send(published, { directory });
      for (const listener of listeners) listener(published);
    },
    listen: (listener) => void listeners.push(listener),
    subscribe(response) {
      response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-cache' });
      response.write(`data: ${JSON.stringify({ payload: event('server.connected') })}\n\n`);
      subscribers.add(response);
      response.once('close', () => subscribers.delete(response));
    },
    dispose: () => clearInterval(signOfLife),
  };
}

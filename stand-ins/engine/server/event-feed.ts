import type { ServerResponse } from 'node:http';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import type { Stream } from '../../local-server.ts';
import type { Message, MessageError, Part, Session } from '../conversations/conversation.ts';
import { identifier } from '../conversations/identifier.ts';
import type { PermissionQuestion } from '../tools/engine-tool.ts';

/**
 * All that the application is told, by the type of the event. A turn begins with the status "busy" and ends with the
 * status "idle" and `session.idle`; `session.error` stands before these two when it failed or was stopped. In between,
 * each step of the model is a message: told before any of its parts, and with `time.completed` once they have all ended.
 */
interface EngineEvents {
  'session.created': { readonly info: Session };
  'session.updated': { readonly info: Session };
  'session.deleted': { readonly info: Session };
  'session.status': { readonly status: SessionStatus | { readonly type: 'idle' } };
  'session.idle': object;
  'session.error': { readonly error: MessageError };

  'message.updated': { readonly info: Message };
  'message.removed': { readonly messageID: string };
  /** The whole part, at its beginning and at each change but the growth of its text. */
  'message.part.updated': { readonly part: Part };
  /** What a text has grown by. */
  'message.part.delta': {
    readonly messageID: string;
    readonly partID: string;
    readonly field: 'text';
    readonly delta: string;
  };
  'message.part.removed': { readonly messageID: string; readonly partID: string };

  /** A call stands still until the person answers. */
  'permission.asked': PermissionRequest;
  /** Also when nobody waits for the answer any more. */
  'permission.replied': { readonly requestID: string; readonly reply: PermissionResponse };
  'question.asked': QuestionRequest;
  'question.replied': { readonly requestID: string; readonly answers: readonly (readonly string[])[] };
  'question.rejected': { readonly requestID: string };
}

export type SessionStatus =
  | { readonly type: 'busy' }
  /** The step failed and is tried again at `next`. */
  | { readonly type: 'retry'; readonly attempt: number; readonly message: string; readonly next: number };

export interface PermissionRequest extends PermissionQuestion {
  readonly id: string;
  readonly sessionID: string;
  readonly tool: { readonly messageID: string; readonly callID: string };
}

export type PermissionResponse = 'once' | 'always' | 'reject';

interface Question {
  readonly question: string;
  readonly header: string;
  readonly options: readonly { readonly label: string; readonly description: string }[];
  readonly multiple?: boolean;
  readonly custom?: boolean;
}

export interface QuestionRequest {
  readonly id: string;
  readonly sessionID: string;
  readonly questions: readonly Question[];
  readonly tool: { readonly messageID: string; readonly callID: string };
}

export type EventType = keyof EngineEvents;

/** The application files an event under its `sessionID`, and looks for it nowhere else. */
export type EventProperties<Type extends EventType> = { readonly sessionID: string } & {
  readonly [Name in keyof EngineEvents[Type]]: EngineEvents[Type][Name];
};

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
  const breakOff = () => {
    for (const subscriber of subscribers) subscriber.destroy();
  };
  // For tests: the engine goes on, and nobody hears of it until they subscribe again.
  process.on('SIGUSR2', breakOff);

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
    dispose() {
      clearInterval(signOfLife);
      process.off('SIGUSR2', breakOff);
    },
  };
}

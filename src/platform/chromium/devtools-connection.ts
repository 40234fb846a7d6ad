import { constants } from 'node:buffer';
import type { Readable, Writable } from 'node:stream';
import type { Protocol } from 'devtools-protocol';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';
import { createListeners, type Dispose, type Listeners, throwApart } from '../listeners.ts';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** One conversation with Chromium: about the whole browser, or about one page. */
export interface ProtocolSession {
  /** Fails when Chromium refuses the command and when the conversation ends before the answer. */
  send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']>;
  on<Event extends keyof Events>(event: Event, listener: (...payload: Events[Event]) => void): Dispose;
  /** Also told to whoever asks too late. */
  onClosed(listener: () => void): Dispose;
}

export interface ProtocolConnection {
  /** About the whole browser. */
  readonly browser: ProtocolSession;
  /** About the target that was attached under this id, flattened into the same pipe. */
  session(id: string): ProtocolSession;
}

/** Chromium drops the whole connection, without a word, when one message is longer. */
const MESSAGE_LIMIT_BYTES = 100 * 1024 * 1024;
const END_OF_MESSAGE = 0;
/** Enough for the name of an event and the id of a request. */
const BEGINNING_BYTES = 200;
const EVENT = /^\{"method":"([\w.]+)"/;
const PAUSED_REQUEST = /^\{"method":"Fetch\.requestPaused","params":\{"requestId":"([^"]+)"/;

interface IncomingMessage {
  readonly id?: number;
  readonly sessionId?: string;
  readonly method?: string;
  readonly params?: unknown;
  readonly result?: unknown;
  readonly error?: { readonly message: string; readonly data?: string };
}

interface WaitingCommand {
  readonly method: string;
  readonly resolve: (result: never) => void;
  readonly reject: (error: Error) => void;
}

interface Conversation {
  readonly session: ProtocolSession;
  take(message: IncomingMessage): void;
  close(): void;
}

/** The DevTools protocol over the pair of pipes that `--remote-debugging-pipe` asks for. */
export function connectProtocol(toBrowser: Writable, fromBrowser: Readable): ProtocolConnection {
  const conversations = new Map<string, Conversation>();
  /** Of a frame that has a process of its own, by its id: the conversation about the page or frame around it. */
  const outer = new Map<string, string>();
  /** Pages write as much to their consoles as they like: what nobody ever listens to isn't worth a look. */
  const heard = new Set(['Target.attachedToTarget', 'Target.detachedFromTarget']);
  let lastId = 0;
  let closed = false;

  const converse = (sessionId: string): Conversation => {
    const known = conversations.get(sessionId);
    if (known) return known;
    const conversation = createConversation((method, params) => {
      const id = ++lastId;
      const text = JSON.stringify({ id, method, params, ...(sessionId && { sessionId }) });
      // Three bytes a character at most: short texts need no counting.
      if (text.length * 3 > MESSAGE_LIMIT_BYTES && Buffer.byteLength(text) >= MESSAGE_LIMIT_BYTES) {
        throw new Error(`${method}: the message is longer than Chromium takes`);
      }
      toBrowser.write(text);
      toBrowser.write('\0');
      return id;
    }, heard);
    if (closed) conversation.close();
    else conversations.set(sessionId, conversation);
    return conversation;
  };

  /** Chromium tells of the outermost one only. */
  const end = (sessionId: string) => {
    outer.delete(sessionId);
    for (const [inner, around] of outer) if (around === sessionId) end(inner);
    conversations.get(sessionId)?.close();
    conversations.delete(sessionId);
  };

  const browser = converse('');

  readMessages(fromBrowser, {
    wants(beginning) {
      const event = EVENT.exec(beginning)?.[1];
      return event === undefined || heard.has(event);
    },
    take(text) {
      const message = JSON.parse(text) as IncomingMessage;
      const { method, sessionId = '' } = message;
      if (method === 'Target.attachedToTarget' && sessionId) {
        outer.set((message.params as Protocol.Target.AttachedToTargetEvent).sessionId, sessionId);
      }
      if (method === 'Target.detachedFromTarget') {
        end((message.params as Protocol.Target.DetachedFromTargetEvent).sessionId);
      }
      // Of a conversation that it has ended already, Chromium names none: only one waits for an answer with this id.
      const takers = message.error && !sessionId ? [...conversations.values()] : [conversations.get(sessionId)];
      for (const conversation of takers) conversation?.take(message);
    },
    drop(beginning) {
      const requestId = PAUSED_REQUEST.exec(beginning)?.[1];
      // The page would wait for its upload for ever.
      if (requestId) browser.session.send('Fetch.failRequest', { requestId, errorReason: 'Failed' }).catch(() => {});
    },
  });
  const close = () => {
    closed = true;
    for (const conversation of [...conversations.values()].reverse()) conversation.close();
    conversations.clear();
  };
  fromBrowser.once('close', close);
  // A broken pipe is told by the reading end, too.
  fromBrowser.on('error', () => {});
  toBrowser.on('error', () => {});

  return { browser: browser.session, session: (id) => converse(id).session };
}

function createConversation(write: (method: string, params: unknown) => number, heard: Set<string>): Conversation {
  const waiting = new Map<number, WaitingCommand>();
  const events = new Map<string, Listeners<unknown>>();
  const closings = createListeners(throwApart);
  let closed = false;

  const session: ProtocolSession = {
    send: (method, ...params) =>
      new Promise((resolve, reject) => {
        if (closed) throw new Error(`${method}: Chromium has closed this conversation`);
        waiting.set(write(method, params[0]), { method, resolve, reject });
      }),
    on(event, listener) {
      heard.add(event);
      const listeners = events.get(event) ?? createListeners<unknown>(throwApart);
      events.set(event, listeners);
      return listeners.add(listener as (payload: unknown) => void);
    },
    onClosed(listener) {
      if (closed) queueMicrotask(listener);
      return closings.add(listener);
    },
  };

  return {
    session,
    take({ id, method, params, result, error }) {
      if (id === undefined) {
        events.get(method ?? '')?.tell(params);
        return;
      }
      const command = waiting.get(id);
      waiting.delete(id);
      if (error)
        command?.reject(new Error(`${command.method}: ${error.message}${error.data ? ` (${error.data})` : ''}`));
      else command?.resolve(result as never);
    },
    close() {
      if (closed) return;
      closed = true;
      for (const { method, reject } of waiting.values())
        reject(new Error(`${method}: Chromium ended before it answered`));
      waiting.clear();
      closings.tell();
    },
  };
}

/**
 * Messages come apart in pieces of 64 KB: each is joined and decoded once, when it is whole, and only if it is wanted. One
 * that no string could hold is told by its beginning.
 */
function readMessages(
  pipe: Readable,
  { wants, take, drop }: Record<'take' | 'drop', (text: string) => void> & { wants(beginning: string): boolean },
): void {
  let pieces: Buffer[] = [];
  let length = 0;
  const beginning = () => Buffer.concat(pieces, Math.min(length, BEGINNING_BYTES));
  const keep = (piece: Buffer) => {
    pieces.push(piece);
    length += piece.length;
    if (length > constants.MAX_STRING_LENGTH) pieces = [beginning()];
  };
  const takeWhole = () => {
    const start = beginning().toString('latin1');
    if (length > constants.MAX_STRING_LENGTH) drop(start);
    else if (wants(start)) take(Buffer.concat(pieces).toString('utf8'));
  };
  pipe.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(END_OF_MESSAGE); end >= 0; end = chunk.indexOf(END_OF_MESSAGE, start)) {
      keep(chunk.subarray(start, end));
      start = end + 1;
      try {
        takeWhole();
      } catch (error) {
        throwApart(error);
      }
      pieces = [];
      length = 0;
    }
    if (start < chunk.length) keep(chunk.subarray(start));
  });
}

/*
 * Speaks JSON-RPC with the hub over a socket, one message per line. An endless loop looks for the
 * hub's address, serves one connection until it closes, pauses and looks again. Incoming lines are
 * either requests, which go to the owner's answer function, or replies, which settle what is
 * waiting under their id. The socket, the waiting requests and the greeted state belong to the
 * current connection and are reset when it ends; requests and notices from outside pass only after
 * the greeting.
 */
import { connect, type Socket } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import {
  type Hello,
  type HelloResult,
  helloResultSchema,
  RPC_INTERNAL_ERROR,
} from '../../../src/contract/document-driver.ts';
import { asJsonObject, isJsonObject } from '../../../src/contract/json-object.ts';
import { RpcError } from '../../../src/contract/rpc-error.ts';
import { messageOf } from '../../../src/shared/message-of.ts';
import { findHub } from './endpoint.ts';

const LOOK_AGAIN_MS = 300;

interface HubConnectionDeps {
  /** Orvanta's data folder. */
  readonly folder: string;
  hello(): Hello;
  onGreeted(result: HelloResult): void;
  onRefused(message: string): void;
  onLost(): void;
  /** Answers a request of the hub, or rejects; a `RpcError` says with what. */
  answer(method: string, params: unknown): Promise<unknown>;
}

export interface HubConnection {
  /** Null while there is no connection: the next hello says it all. */
  request(method: string, params: object): Promise<unknown>;
  notify(method: string, params: object): void;
  end(): void;
}

/** Stays connected with Orvanta: waits until it runs, and comes back after its restart. */
export function keepConnected(deps: HubConnectionDeps): HubConnection {
  // Settled with the result or the error object alike, and with null when the connection closes.
  // Nothing here rejects, so callers check the shape of what they get.
  const waiting = new Map<unknown, (result: unknown) => void>();
  let socket: Socket | null = null;
  let isGreeted = false;
  let lastId = 0;
  let ended = false;

  const send = (message: object) => {
    if (socket?.writable) socket.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`);
  };
  const request = (method: string, params: object): Promise<unknown> => {
    lastId += 1;
    const id = lastId;
    return new Promise((resolve) => {
      waiting.set(id, resolve);
      send({ id, method, params });
    });
  };

  async function answer(id: unknown, method: string, params: unknown): Promise<void> {
    // Remembered before the answer is awaited, since the socket may be another one by the time it
    // is ready.
    const asker = socket;
    // After a reconnection the same id names another request.
    const reply = (message: object) => {
      if (socket === asker) send({ id, ...message });
    };
    try {
      reply({ result: await deps.answer(method, params) });
    } catch (error) {
      const { code, data } = error instanceof RpcError ? error : { code: RPC_INTERNAL_ERROR, data: undefined };
      reply({ error: { code, message: messageOf(error), ...(data && { data }) } });
    }
  }

  function take(line: string): void {
    const { id, method, params, ...reply } = asJsonObject(JSON.parse(line));
    // A method marks a request of the hub. It isn't awaited, so further lines are taken while it
    // is being answered.
    if (typeof method === 'string') return void answer(id, method, params);
    waiting.get(id)?.(reply.result ?? reply.error);
    waiting.delete(id);
  }

  /** Settles when the connection is over: false when the hub refused it, since nothing would change if it came back. */
  async function serve(address: string): Promise<boolean> {
    const connection = connect(address);
    const closed = new Promise((resolve) => connection.on('close', resolve));
    // Node throws an error event that has no listener. The close event follows in any case and
    // ends the connection.
    connection.on('error', () => {});
    socket = connection;
    let unfinished: string[] = [];
    connection.setEncoding('utf8').on('data', (text: string) => {
      // Data can break off anywhere in a line. After the pieces {"a" and :1}, a line break and
      // {"b, the first line is taken as {"a":1}, while {"b waits for its rest.
      const [rest = '', ...lines] = text.split('\n');
      unfinished.push(rest);
      for (const line of lines) {
        take(unfinished.join(''));
        unfinished = [line];
      }
    });
    // When the connection closes before the reply, this gives a boolean. That is no JSON object,
    // so it counts as lost and not as refused.
    const reply = await Promise.race([request('hello', deps.hello()), closed]);
    const greeting = helloResultSchema.safeParse(reply);
    if (greeting.success) {
      isGreeted = true;
      deps.onGreeted(greeting.data);
    } else if (isJsonObject(reply)) deps.onRefused(String(reply.message));
    await closed;
    // Whoever still waits gets null, the same as when asking without a connection.
    for (const settle of waiting.values()) settle(null);
    waiting.clear();
    socket = null;
    if (isGreeted && !ended) deps.onLost();
    isGreeted = false;
    return greeting.success || !isJsonObject(reply);
  }

  async function keep(): Promise<void> {
    let refusedAt: string | null = null;
    while (!ended) {
      const address = await findHub(deps.folder);
      // An address that refused is left alone until the endpoint file names another.
      if (address !== null && address !== refusedAt && !(await serve(address))) refusedAt = address;
      await pause(LOOK_AGAIN_MS);
    }
  }
  void keep();

  return {
    request: async (method, params) => (isGreeted ? request(method, params) : null),
    notify(method, params) {
      if (isGreeted) send({ method, params });
    },
    end() {
      ended = true;
      socket?.end();
    },
  };
}

/*
 * Turns the byte stream of a socket into lines and each line into a JSON-RPC message. Requests and
 * notifications go to the handlers, while a response settles the promise that waits under its id.
 * Answers, timeouts and the closing of the socket share one map of waiting requests, and whichever
 * comes first takes the entry out. A line that cannot be read, or a response before
 * `acceptResponses`, destroys the connection. The first reason recorded for the end is the one
 * that `closed` reports.
 */
import type { Socket } from 'node:net';
import { RPC_INTERNAL_ERROR } from '../../../contract/document-driver.ts';
import { isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import { RpcError } from '../../../contract/rpc-error.ts';
import { messageOf } from '../../../shared/message-of.ts';

export const MAX_FRAME_BYTES = 16_777_216;
const NEWLINE = 10;
const BYTE_ORDER_MARK = '\uFEFF';

export class RpcTimeoutError extends Error {
  override readonly name = 'RpcTimeoutError';

  constructor(method: string) {
    super(`${method} got no answer in time`);
  }
}

type RequestHandler = (method: string, params: unknown) => unknown;
type NotificationHandler = (method: string, params: unknown) => void;

/** One side of a JSON-RPC 2.0 connection over a local socket, each message a line. */
export interface JsonRpcPeer {
  /** The handler's result is the answer, or the `RpcError` that it throws. */
  onRequest(handler: RequestHandler): void;
  onNotification(handler: NotificationHandler): void;
  /** Until then no answer may come, since nothing was asked. */
  acceptResponses(): void;
  /**
   * Rejects with an `RpcError` from the other side, an `RpcTimeoutError`, or an error that names
   * why the connection closed. Without `timeoutMs` it waits as long as the connection lives.
   */
  request(method: string, params: object, timeoutMs?: number): Promise<unknown>;
  notify(method: string, params: object): void;
  /** Says no more, and still hears the other side. */
  end(): void;
  destroy(reason?: string): void;
  readonly closed: Promise<{ readonly reason: string; readonly pendingRequests: number }>;
}

interface Waiting {
  resolve(result: unknown): void;
  reject(error: Error): void;
  readonly timer: NodeJS.Timeout | undefined;
}

export function createJsonRpcPeer(socket: Socket): JsonRpcPeer {
  const waiting = new Map<unknown, Waiting>();
  // Until a handler is set, a request is answered with null and a notification is dropped.
  let handleRequest: RequestHandler = () => null;
  let handleNotification: NotificationHandler = () => {};
  let acceptsResponses = false;
  let lastId = 0;
  let closeReason: string | null = null;
  let isFirstFrame = true;
  // Pieces of a line whose newline has not come yet. They are joined once, at the newline, so a
  // long line is not copied again with each chunk.
  let unfinished: Buffer[] = [];
  let unfinishedBytes = 0;

  const destroy = (reason = 'destroyed_by_hub') => {
    closeReason ??= reason;
    socket.destroy();
  };

  const send = (message: object) => {
    // JSON escapes line breaks inside strings, so the newline can only end a message. Once the
    // socket is no longer writable, the message is dropped silently.
    if (socket.writable) socket.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`);
  };

  async function answer(id: unknown, method: string, params: unknown): Promise<void> {
    try {
      // JSON leaves out undefined, and an answer without `result` would not count as a response on
      // the other side; hence null.
      send({ id, result: (await handleRequest(method, params)) ?? null });
    } catch (error) {
      // Only an `RpcError` crosses the connection with its own text; other errors are told as an
      // internal error.
      const { code, message, data } =
        error instanceof RpcError ? error : new RpcError(RPC_INTERNAL_ERROR, 'Internal error');
      send({ id, error: { code, message, ...(data && { data }) } });
    }
  }

  function settle({ id, error, result }: JsonObject): void {
    const request = waiting.get(id);
    // An answer that comes after its timeout finds no entry and is ignored; the connection stays.
    if (!request) return;
    waiting.delete(id);
    clearTimeout(request.timer);
    if (isJsonObject(error)) {
      const { code, message, data } = error;
      request.reject(new RpcError(Number(code), String(message), isJsonObject(data) ? data : undefined));
    } else request.resolve(result);
  }

  function handleFrame(bytes: Buffer): void {
    let text = bytes.toString('utf8');
    // JSON.parse does not accept a byte order mark, and only the start of the stream may carry
    // one.
    if (isFirstFrame && text.startsWith(BYTE_ORDER_MARK)) text = text.slice(BYTE_ORDER_MARK.length);
    isFirstFrame = false;
    // Blank lines are skipped, also one that holds just the \r of a CRLF ending.
    if (/^[ \t\r]*$/.test(text)) return;
    const message = readMessage(text);
    if (!message) {
      destroy('malformed_frame');
      return;
    }
    const { id, method, params } = message;
    if (typeof method === 'string') {
      if (id === undefined) handleNotification(method, params);
      else void answer(id, method, params);
      return;
    }
    const isResponse = id !== undefined && ('result' in message || isJsonObject(message.error));
    if (isResponse && acceptsResponses) settle(message);
    else destroy('unexpected_frame');
  }

  socket.on('data', (chunk: Buffer) => {
    let start = 0;
    // A chunk of "a\nb\nc" gives the frames a and b and keeps c; the next chunk "d\n" completes it
    // to cd.
    for (let end = chunk.indexOf(NEWLINE); end !== -1; end = chunk.indexOf(NEWLINE, start)) {
      const rest = chunk.subarray(start, end);
      const frame = unfinished.length > 0 ? Buffer.concat([...unfinished, rest]) : rest;
      unfinished = [];
      unfinishedBytes = 0;
      start = end + 1;
      handleFrame(frame);
      // A frame may have destroyed the socket, and what follows it in the chunk must not be
      // handled.
      if (socket.destroyed) return;
    }
    if (start === chunk.length) return;
    unfinished.push(chunk.subarray(start));
    unfinishedBytes += chunk.length - start;
    if (unfinishedBytes > MAX_FRAME_BYTES) destroy('frame_too_large');
  });
  socket.on('error', (error: NodeJS.ErrnoException) => {
    closeReason ??= error.code ?? messageOf(error);
  });
  socket.on('end', () => {
    closeReason ??= 'closed_by_peer';
  });

  const closed = new Promise<{ reason: string; pendingRequests: number }>((resolve) => {
    socket.on('close', () => {
      const reason = closeReason ?? 'closed';
      // Kept so that a request made after the close is rejected with the same reason.
      closeReason = reason;
      const pending = [...waiting.values()];
      waiting.clear();
      unfinished = [];
      for (const { reject, timer } of pending) {
        clearTimeout(timer);
        reject(connectionClosed(reason));
      }
      resolve({ reason, pendingRequests: pending.length });
    });
  });

  return {
    onRequest(handler) {
      handleRequest = handler;
    },
    onNotification(handler) {
      handleNotification = handler;
    },
    acceptResponses() {
      acceptsResponses = true;
    },
    request(method, params, timeoutMs) {
      return new Promise((resolve, reject) => {
        // Nobody would ever answer.
        if (!socket.writable) return reject(connectionClosed(closeReason ?? 'closed'));
        lastId += 1;
        const id = lastId;
        const expire = () => {
          waiting.delete(id);
          reject(new RpcTimeoutError(method));
        };
        const timer = timeoutMs === undefined ? undefined : setTimeout(expire, timeoutMs);
        waiting.set(id, { resolve, reject, timer });
        send({ id, method, params });
      });
    },
    notify: (method, params) => send({ method, params }),
    end: () => void socket.end(),
    destroy,
    closed,
  };
}

const connectionClosed = (reason: string) => new Error(`connection closed: ${reason}`);

function readMessage(text: string): JsonObject | null {
  let message: unknown;
  try {
    message = JSON.parse(text);
  } catch {
    return null;
  }
  if (!isJsonObject(message) || message.jsonrpc !== '2.0') return null;
  const { id } = message;
  // An id of another type, null included, makes the whole frame malformed.
  return id === undefined || typeof id === 'number' || typeof id === 'string' ? message : null;
}

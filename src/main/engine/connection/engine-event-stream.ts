import type { IncomingMessage } from 'node:http';
import { setTimeout as pause } from 'node:timers/promises';
import { asJsonObject, isJsonObject } from '../../../contract/json-object.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import { firstText } from '../../../shared/first-text.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import { openAnswer } from './open-answer.ts';
import { SseDecoder } from './sse-decoder.ts';

/** The engine sends something at least every 10 s: longer silence is a connection that died without closing. */
const DEFAULT_SILENCE_MS = 30_000;
const DEFAULT_RECONNECT_DELAY_MS = 500;
const DEFAULT_MAX_RECONNECT_DELAY_MS = 15_000;

export interface EngineEventStreamOptions {
  /** Called in the engine's order, one event at a time; must not block. */
  onEvent(event: EngineEvent): void;
  /** Events until `onResumed` are lost: the subscription broke, or one was too long. */
  onGap(): void;
  onResumed?(): void;
  readonly logger: Logger;
  readonly silenceMs?: number;
  readonly reconnectDelayMs?: number;
  readonly maxReconnectDelayMs?: number;
}

/** One lasting subscription to the engine's events; subscribes again by itself until it is stopped. */
export class EngineEventStream {
  readonly #url: URL;
  readonly #authorization: string;
  readonly #options: EngineEventStreamOptions;
  readonly #silenceMs: number;
  readonly #stopped = new AbortController();
  /** Ends the attempt or the reading that is under way. */
  #drop: () => void = () => {};

  constructor(url: URL, authorization: string, options: EngineEventStreamOptions) {
    this.#url = url;
    this.#authorization = authorization;
    this.#options = options;
    this.#silenceMs = options.silenceMs ?? DEFAULT_SILENCE_MS;
  }

  /** Done when the engine has taken the subscription; the reading goes on by itself. */
  async start(): Promise<void> {
    const connection = await this.#subscribe();
    void this.#keep(connection);
  }

  stop(): void {
    this.#stopped.abort();
    this.#drop();
  }

  async #subscribe(): Promise<IncomingMessage> {
    const attempt = new AbortController();
    this.#drop = () => attempt.abort();
    let late = false;
    const patience = setTimeout(() => {
      late = true;
      attempt.abort();
    }, this.#silenceMs);
    patience.unref();
    try {
      const connection = await openAnswer(this.#url, {
        method: 'GET',
        headers: { authorization: this.#authorization, accept: 'text/event-stream' },
        signal: attempt.signal,
      });
      const { statusCode = 0 } = connection;
      if (statusCode >= 200 && statusCode <= 299) return connection;
      connection.destroy();
      throw new Error(`Engine event stream refused the subscription with ${statusCode}`);
    } catch (error) {
      throw late ? new Error('The engine did not answer in time') : error;
    } finally {
      clearTimeout(patience);
    }
  }

  async #keep(first: IncomingMessage): Promise<void> {
    const { logger } = this.#options;
    for (let connection: IncomingMessage | null = first; connection; ) {
      const cause = await this.#read(connection);
      if (this.#stopped.signal.aborted) return;
      logger.warn('Engine event stream broke; resubscribing', { cause });
      this.#tell(() => this.#options.onGap());
      connection = await this.#resubscribe();
      if (connection) this.#tell(() => this.#options.onResumed?.());
    }
  }

  /** Null once the stream is stopped. */
  async #resubscribe(): Promise<IncomingMessage | null> {
    const { logger, reconnectDelayMs = DEFAULT_RECONNECT_DELAY_MS } = this.#options;
    const { maxReconnectDelayMs = DEFAULT_MAX_RECONNECT_DELAY_MS } = this.#options;
    const { signal } = this.#stopped;
    for (let attempt = 0; !signal.aborted; attempt++) {
      const delay = Math.min(reconnectDelayMs * 2 ** attempt, maxReconnectDelayMs);
      await pause(delay, undefined, { signal, ref: false }).catch(() => {});
      if (signal.aborted) break;
      try {
        const connection = await this.#subscribe();
        if (!signal.aborted) return connection;
        connection.destroy();
      } catch (error) {
        if (attempt === 0 && !signal.aborted) {
          logger.warn(`Engine event stream resubscription failed: ${messageOf(error)}`);
        }
      }
    }
    return null;
  }

  /** Reads to the connection's end and tells what ended it. */
  async #read(connection: IncomingMessage): Promise<string> {
    const decoder = new SseDecoder();
    this.#drop = () => connection.destroy();
    if (this.#stopped.signal.aborted) this.#drop();
    const watchdog = setTimeout(() => {
      this.#options.logger.warn(`Engine event stream carried nothing for ${this.#silenceMs} ms; dropping it`);
      this.#drop();
    }, this.#silenceMs);
    watchdog.unref();
    connection.setEncoding('utf8');
    try {
      for await (const piece of connection) {
        watchdog.refresh();
        for (const payload of decoder.push(piece)) {
          if (this.#stopped.signal.aborted) return 'stopped';
          if (payload === null) this.#skip();
          else this.#dispatch(payload);
        }
      }
      return 'It was closed';
    } catch (error) {
      return messageOf(error);
    } finally {
      clearTimeout(watchdog);
    }
  }

  #skip(): void {
    this.#options.logger.warn('Engine event stream delivered an event that is too long to be taken');
    this.#tell(() => this.#options.onGap());
    this.#tell(() => this.#options.onResumed?.());
  }

  #dispatch(payload: string): void {
    let frame: unknown;
    try {
      frame = JSON.parse(payload);
    } catch {
      this.#options.logger.warn('Engine event stream delivered a frame that is not JSON');
      return;
    }
    const event = normaliseEngineEvent(frame);
    if (event) this.#tell(() => this.#options.onEvent(event));
  }

  /** Who listens may fail: what comes next must reach the others all the same. */
  #tell(call: () => void): void {
    try {
      call();
    } catch (error) {
      this.#options.logger.error(`Engine event stream: a listener failed: ${messageOf(error)}`);
    }
  }
}

/** Reads one frame of the engine's event stream; null for anything that is no event. */
export function normaliseEngineEvent(frame: unknown): EngineEvent | null {
  if (!isJsonObject(frame) || !isJsonObject(frame.payload)) return null;
  const { payload } = frame;
  const type = firstText(payload.type);
  if (type === null) return null;
  const properties = asJsonObject(payload.properties);
  return {
    id: firstText(payload.id),
    type,
    sessionID: firstText(properties.sessionID),
    directory: firstText(frame.directory),
    project: firstText(frame.project),
    properties,
  };
}
